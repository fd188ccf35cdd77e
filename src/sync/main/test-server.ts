// A WebDAV server for tests: encrypted, with a certificate that nobody has signed, and one user.
import { execFileSync } from "node:child_process";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { v2 as webdav } from "webdav-server";

export const TEST_USER = { username: "anna", password: "geheim" };

export interface TestServer {
  /** Without a final slash. */
  url: string;
  stop(): Promise<void>;
}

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
  });
  const server = createServer(createCertificate(), (request, response) => {
    if (!silent) folder.executeRequest(request, response);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async stop() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

function createCertificate(): { key: string; cert: string } {
  const kind = ["-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes"];
  const names = ["-subj", "/CN=127.0.0.1", "-addext", "subjectAltName=IP:127.0.0.1"];
  const command = ["req", "-x509", ...kind, ...names, "-keyout", "-", "-out", "-"];
  const both = execFileSync("openssl", command, { encoding: "utf8", stdio: "pipe" });
  return { key: both, cert: both };
}
