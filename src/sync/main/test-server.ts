// A WebDAV server for tests: encrypted, with a certificate that nobody has signed, and one user.
import { execFileSync } from "node:child_process";
import type { IncomingMessage, ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { v2 as webdav } from "webdav-server";

export const TEST_USER = { username: "anna", password: "geheim" };

export interface TestServer {
  /** Without a final slash. */
  url: string;
  /**
   * Sees each request first. It may wait or change what the server holds; "lost" cuts the connection
   * before the server has done anything, "unanswered" after that, and a number is the answer.
   */
  onRequest?: (request: IncomingMessage) => Promise<Interference> | Interference;
  stop(): Promise<void>;
}

type Interference = "lost" | "unanswered" | number | undefined;

/** A silent server takes every request and never answers. */
export async function startTestServer({ silent = false } = {}): Promise<TestServer> {
  const users = new webdav.SimpleUserManager();
  const user = users.addUser(TEST_USER.username, TEST_USER.password, false);
  const rights = new webdav.SimplePathPrivilegeManager();
  rights.setRights(user, "/", ["all"]);
  const folder = new webdav.WebDAVServer({
    requireAuthentification: true,
    httpAuthentication: new webdav.HTTPBasicAuthentication(users, "test"),
    privilegeManager: rights,
    maxRequestDepth: Number.POSITIVE_INFINITY,
  });
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const interference = await running.onRequest?.(request);
    if (interference === "lost") return request.socket.destroy();
    if (typeof interference === "number") return response.writeHead(interference).end();
    if (interference === "unanswered") response.end = () => response.destroy();
    folder.executeRequest(request, response);
  };
  const server = createServer(createCertificate(), (request, response) => {
    if (!silent) void answer(request, response);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const running: TestServer = {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async stop() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  return running;
}

function createCertificate(): { key: string; cert: string } {
  const kind = ["-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes"];
  const names = ["-subj", "/CN=127.0.0.1", "-addext", "subjectAltName=IP:127.0.0.1"];
  const command = ["req", "-x509", ...kind, ...names, "-keyout", "-", "-out", "-"];
  const both = execFileSync("openssl", command, { encoding: "utf8", stdio: "pipe" });
  return { key: both, cert: both };
}
