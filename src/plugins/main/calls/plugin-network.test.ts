/*
 * Runs the plugin network against real HTTP servers on the loopback interface, and the request
 * check alone on a table of inputs. `serve` starts a server on a free port, notes it for the
 * cleanup and returns a network whose events are gathered in an array. The tests act as a plugin
 * through `as`, and those on streams wait with `ended` before they compare the last events, since
 * a stream goes on reporting after its call has returned.
 */
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import type { PluginStreamEvent } from "../../common/records";
import { checkRequest, createPluginNetwork, type NetworkLimits } from "./plugin-network";

const servers: Server[] = [];
afterEach(() => {
  // Some servers here leave a request unanswered or a stream open, and their connections would
  // outlive the test. `splice(0)` also empties the list, so `servers.at(-1)` belongs to the
  // running test.
  for (const server of servers.splice(0)) server.closeAllConnections();
});

async function serve(listener: RequestListener, limits: Partial<NetworkLimits> = {}) {
  const server = createServer(listener);
  servers.push(server);
  // Port 0 lets the system choose a free port, which `address()` knows once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const host = `localhost:${(server.address() as AddressInfo).port}`;
  const events: PluginStreamEvent[] = [];
  const network = createPluginNetwork({
    emit: (event) => events.push(event),
    appVersion: "2.9.3",
    limits,
  });
  const as = (pluginId: string) => ({
    pluginId,
    pluginName: pluginId,
    permissions: ["network"],
    networkHosts: [host],
  });
  const ended = () => vi.waitFor(() => expect(["end", "error"]).toContain(events.at(-1)?.type));
  return { network, events, ended, as, url: `http://${host}/` };
}

test.each([
  [{ url: "https://a.test/" }, undefined],
  [{ url: "https://A.test:443/x" }, undefined],
  [{ url: "https://a.test:8443/" }, "HOST_NOT_ALLOWED"],
  [{ url: "http://b.test/" }, "INSECURE_HOST"],
  [{ url: "file:///etc/passwd" }, "BAD_REQUEST"],
  [{ url: "https://user:x@a.test/" }, "BAD_REQUEST"],
  [{ url: "https://a.test/", method: "PUT" }, "BAD_REQUEST"],
  [{ url: "https://a.test/", body: "" }, "BAD_REQUEST"],
  [{ url: "https://a.test/", body: null }, undefined],
  [{ url: "https://a.test/", headers: { "Sec-Fetch-Mode": "x" } }, "BAD_REQUEST"],
  [{ url: "https://a.test/", headers: { Cookie: "x" } }, "BAD_REQUEST"],
  [{ url: "https://a.test/", headers: { "X-A": "ä€" } }, "BAD_REQUEST"],
  [{ url: "https://a.test/", method: "POST", body: "ä".repeat(524_289) }, "TOO_LARGE"],
])("%j is refused with %s", (params, code) => {
  let refusal: unknown;
  try {
    checkRequest(["a.test:443", "b.test:80"], params);
  } catch (error) {
    refusal = (error as { code?: string }).code;
  }
  expect(refusal).toBe(code);
});

test("an answer comes as it is: redirects are not followed, and few headers are passed on", async () => {
  const { network, as, url } = await serve((request, response) => {
    response.writeHead(302, { location: "https://elsewhere.test/", "set-cookie": "a=b" });
    response.end(`${request.headers["user-agent"]} ${request.headers.cookie}`);
  });
  expect(await network.fetch(as("one"), { url })).toMatchObject({
    status: 302,
    headers: { location: "https://elsewhere.test/" },
    body: "VrelkaWiki-Plugin/2.9.3 undefined",
  });
  // A 204 has no body at all, which must give an empty text rather than an error.
  const empty = await serve((_request, response) => response.writeHead(204).end());
  expect(await empty.network.fetch(empty.as("one"), { url: empty.url })).toMatchObject({
    status: 204,
    body: "",
  });
});

test("a server that is not there, too slow or too talkative is told apart", async () => {
  const slow = await serve(() => {}, { fetchTimeoutMs: 100 });
  await expect(slow.network.fetch(slow.as("one"), { url: slow.url })).rejects.toMatchObject({
    code: "NETWORK_TIMEOUT",
  });
  const talkative = await serve((_request, response) => response.end("x".repeat(11)), {
    maxResponseBytes: 10,
  });
  await expect(
    talkative.network.fetch(talkative.as("one"), { url: talkative.url }),
  ).rejects.toMatchObject({ code: "TOO_LARGE" });
  // Failed requests have to give their places back, or four of them would lock the plugin out.
  for (const { network } of [slow, talkative]) expect(network.activeCount()).toBe(0);

  const gone = await serve(() => {});
  await new Promise((resolve) => servers.at(-1)?.close(resolve));
  await expect(gone.network.fetch(gone.as("one"), { url: gone.url })).rejects.toMatchObject({
    message: "Der Server ist nicht erreichbar (ECONNREFUSED).",
  });
});

test("a character that arrives in two pieces is passed on whole, and a stream ends once", async () => {
  let sendRest = () => {};
  // The three bytes of the euro sign come as two plus one. `sendRest` is set by the listener,
  // which has run by the time `stream` resolves, as that needs the response head.
  const { network, events, ended, as, url } = await serve((_request, response) => {
    response.write(Buffer.from([0xe2, 0x82]));
    sendRest = () => response.end(Buffer.from([0xac]));
  });
  const { streamId } = await network.stream(as("one"), { url });
  expect(events).toEqual([]);
  sendRest();
  await ended();
  const facts = { pluginId: "one", streamId };
  expect(events).toEqual([
    { ...facts, type: "chunk", text: "€" },
    { ...facts, type: "end" },
  ]);
});

test("only the plugin itself ends its stream, and it has four requests at a time", async () => {
  const { network, events, ended, as, url } = await serve((_request, response) => {
    response.write("x");
  });
  // This stream and three more fill the four places. The server does not end its answers, so the
  // places stay taken and the fetch is refused.
  const { streamId } = await network.stream(as("one"), { url });
  for (let n = 0; n < 3; n += 1) await network.stream(as("one"), { url });
  await expect(network.fetch(as("one"), { url })).rejects.toMatchObject({
    code: "TOO_MANY_REQUESTS",
  });
  expect(network.cancel(as("other"), { streamId })).toEqual({ cancelled: false });
  // Each stream has passed on its one chunk by then, so the next event is the ending.
  await vi.waitFor(() => expect(events).toHaveLength(4));
  expect(network.cancel(as("one"), { streamId })).toEqual({ cancelled: true });
  await ended();
  expect(events.at(-1)).toEqual({ pluginId: "one", streamId, type: "end", cancelled: true });
  expect(network.cancelAll("one")).toBe(3);
});
