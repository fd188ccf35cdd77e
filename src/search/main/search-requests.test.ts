/*
 * Puts requests to the search handlers while switching between two small test wikis. Which wiki
 * counts as open is read from a variable at the time of asking, so reassigning it is all that a
 * change of wiki takes here.
 */
import { expect, test } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { searchRequests } from "./search-requests";

test("finds notes before the page has told of the wiki, and follows it to another one", async () => {
  const [house, garden] = [
    createTestWiki({ "A/Brot.md": "Mehl" }),
    createTestWiki({ "A/Beet.md": "Mehltau" }),
  ];
  let open = house;
  const ask = serveRequests(searchRequests, { requireOpenWiki: () => open.path });
  const find = async (query: string) => {
    const { results } = await ask("search:searchWithDetails", query, 30, {});
    return results.map(({ title }) => title);
  };
  expect(await find("mehl")).toEqual(["Brot"]);
  open = garden;
  expect(await find("mehl")).toEqual(["Beet"]);
  // Holds the whole word, and so comes before "Mehltau" below.
  garden.write("A/Kuchen.md", "Mehl");
  expect(await ask("search:rebuildIndex", 5)).toEqual({ applied: true });
  expect(await find("mehl")).toEqual(["Kuchen", "Beet"]);
  // No rebuild is asked for: the search itself has to notice the other path.
  open = house;
  expect(await find("mehl")).toEqual(["Brot"]);
  const wrong = { filters: { category: "", tags: [], archived: "x" } };
  await expect(ask("search:searchWithDetails", "mehl", 30, wrong)).rejects.toThrow("archived");
});
