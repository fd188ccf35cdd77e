import { PassThrough } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { testConnection } from "./connection-test";
import { startTestServer, TEST_USER, type TestServer } from "./test-server";
import { createSecureWebDavClient } from "./webdav-client";

let server: TestServer;

beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

test("connects, and says why not in the user's words", async () => {
  const right = { ...TEST_USER, url: ` ${server.url}/ `, allowSelfSigned: true };
  await testConnection(right);
  await expect(testConnection({ ...right, allowSelfSigned: false })).rejects.toThrow(
    tMain("err.sync.untrusted"),
  );
  await expect(testConnection({ ...right, password: "falsch" })).rejects.toThrow(
    tMain("err.sync.refused"),
  );
  await expect(testConnection({ ...right, url: `${server.url}/nichts` })).rejects.toThrow(
    tMain("err.sync.noFolder"),
  );
  await expect(testConnection({ ...right, url: "https://127.0.0.1:9" })).rejects.toThrow(
    tMain("err.sync.unreachable"),
  );
  server.onRequest = () => new URL("http://127.0.0.1:9");
  await expect(testConnection(right)).rejects.toThrow(tMain("err.sync.redirected"));
  server.onRequest = () => 429;
  await expect(testConnection(right)).rejects.toThrow(new Error(tMain("err.sync.tooManyRequests")));
  // An ordinary web server.
  server.onRequest = () => 200;
  await expect(testConnection(right)).rejects.toThrow(tMain("err.sync.noFolder"));
});

test("a connection that was used before waits for a slow answer too", async () => {
  const client = createSecureWebDavClient(server.url, TEST_USER.username, TEST_USER.password, true);
  server.onRequest = undefined;
  await client.exists("/");
  server.onRequest = () => delay(1500, undefined);
  expect(await client.exists("/")).toBe(true);
});

test("does not wait for a silent server for ever", async () => {
  const silent = await startTestServer({ silent: true });
  const credentials = { ...TEST_USER, url: silent.url, allowSelfSigned: true };
  await expect(testConnection(credentials, 200)).rejects.toThrow(tMain("err.sync.noAnswer"));
  await silent.stop();
});

test("leaves a server whose answer is single bytes, and goes on with a slow one", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const client = createSecureWebDavClient(server.url, TEST_USER.username, TEST_USER.password, true);
  server.onRequest = undefined;
  await client.putFileContents("/langsam.md", "Text");
  for (const [length, isLeft] of [
    [1, true],
    [20_000, false],
  ] as const) {
    const pieces = new PassThrough();
    server.onRequest = () => pieces;
    const answer = client.getFileContents("/langsam.md").then(
      () => false,
      () => true,
    );
    for (let minute = 0; minute < 6; minute += 1) {
      pieces.write(Buffer.alloc(length));
      await delay(50);
      vi.advanceTimersByTime(60_000);
    }
    pieces.end();
    expect(await answer).toBe(isLeft);
  }
});

test.each([
  ["", "err.sync.invalidUrl"],
  ["cloud.example.org/dav", "err.sync.invalidUrl"],
  ["anna:geheim@cloud.example.org/dav", "err.sync.invalidUrl"],
  ["http://localhost/dav", "err.sync.httpsRequired"],
  ["https://anna:geheim@cloud.example.org/dav", "err.sync.urlCredentials"],
  ["https://anna@cloud.example.org/dav", "err.sync.urlCredentials"],
] as const)("refuses the address %o before anything is sent", async (url, message) => {
  await expect(testConnection({ ...TEST_USER, url })).rejects.toThrow(tMain(message));
});
