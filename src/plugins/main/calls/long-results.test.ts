/*
 * Joins the pieces of long results and checks that they parse to the same value.
 */
import { expect, test } from "vitest";
import { writeInPieces } from "./long-results";

// The leading "a" shifts the pairs of code units, so a cut falls inside an emoji.
test.each([
  ["a body with characters across two pieces", { status: 200, body: `a${"😀".repeat(300_000)}` }],
  ["a list", Array(100_000).fill({ title: 'Äpfel "süß"' })],
])("%s reads as it was written", (_name, result) => {
  const pieces = [...writeInPieces(result)];
  expect(pieces.length).toBeGreaterThan(2);
  expect(JSON.parse(Buffer.concat(pieces).toString())).toEqual(result);
});
