// WebDAV servers for tests: encrypted, with a certificate that nobody has signed.
import { execFileSync, spawn } from "node:child_process";
import { chownSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { request as forward, type IncomingMessage, type ServerResponse } from "node:http";
import { createServer } from "node:https";
import { type AddressInfo, connect, createServer as listenOn } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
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
type Answer = (request: IncomingMessage, response: ServerResponse) => void;

const APACHE = "/usr/sbin/apache2";
const APACHE_MODULES = "/usr/lib/apache2/modules";
/** Apache does not serve as root. */
const NOBODY = 65_534;

/** Knows one user and no locks. A silent server takes every request and never answers. */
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
  return serve((request, response) => {
    if (silent) return;
    if (request.method === "LOCK") response.writeHead(501).end();
    else folder.executeRequest(request, response);
  });
}

/**
 * Knows locks, calls a file's tag weak for a second, and lists one level at a time. Without tags it
 * heeds no conditions either.
 */
export async function startApache({ tags = true } = {}): Promise<TestServer> {
  const folder = mkdtempSync(join(tmpdir(), "apache-"));
  const files = join(folder, "files");
  mkdirSync(files);
  if (process.getuid?.() === 0) for (const path of [folder, files]) chownSync(path, NOBODY, NOBODY);
  const port = await freePort();
  const log = join(folder, "log");
  const modules = ["mpm_event", "authz_core", "dav", "dav_fs"];
  const configuration = [
    ...modules.map((name) => `LoadModule ${name}_module ${APACHE_MODULES}/mod_${name}.so`),
    `ServerRoot "${folder}"`,
    "ServerName localhost",
    `Listen 127.0.0.1:${port}`,
    "PidFile pid",
    `ErrorLog "${log}"`,
    `User #${NOBODY}`,
    `Group #${NOBODY}`,
    "StartServers 1",
    `DocumentRoot "${files}"`,
    "DavLockDB locks",
    `<Directory "${files}">`,
    "Dav On",
    ...(tags ? [] : ["FileETag None"]),
    "Require all granted",
    "</Directory>",
  ];
  const file = join(folder, "configuration");
  writeFileSync(file, `${configuration.join("\n")}\n`);
  const apache = spawn(APACHE, ["-D", "FOREGROUND", "-f", file], { stdio: "ignore" });
  const ended = new Promise((resolve) => apache.once("exit", resolve));
  while (!(await isReachable(port))) {
    if (apache.exitCode !== null) throw new Error(`Apache: ${readFileSync(log, "utf8")}`);
    await delay(20);
  }
  const server = await serve((request, response) => {
    const { method, url, headers } = request;
    if (!tags) for (const name of ["if-match", "if-none-match"]) delete headers[name];
    const passedOn = forward({ port, method, path: url, headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 500, answer.headers);
      answer.pipe(response);
    });
    passedOn.once("error", () => response.destroy());
    request.pipe(passedOn);
  });
  const { stop } = server;
  server.stop = async () => {
    await stop();
    apache.kill();
    await ended;
    rmSync(folder, { recursive: true });
  };
  return server;
}

async function serve(answer: Answer): Promise<TestServer> {
  const interfere = async (request: IncomingMessage, response: ServerResponse) => {
    const interference = await running.onRequest?.(request);
    if (interference === "lost") return request.socket.destroy();
    if (typeof interference === "number") return response.writeHead(interference).end();
    if (interference === "unanswered") response.end = () => response.destroy();
    answer(request, response);
  };
  const server = createServer(createCertificate(), (request, response) => {
    void interfere(request, response);
  });
  // Servers tell how long they keep an idle connection.
  server.keepAliveTimeout = 2000;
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

async function freePort(): Promise<number> {
  const server = listenOn();
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

function isReachable(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, "127.0.0.1", () => resolve(true));
    socket.once("error", () => resolve(false)).unref();
    socket.once("connect", () => socket.destroy());
  });
}

function createCertificate(): { key: string; cert: string } {
  const kind = ["-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes"];
  const names = ["-subj", "/CN=127.0.0.1", "-addext", "subjectAltName=IP:127.0.0.1"];
  const command = ["req", "-x509", ...kind, ...names, "-keyout", "-", "-out", "-"];
  const both = execFileSync("openssl", command, { encoding: "utf8", stdio: "pipe" });
  return { key: both, cert: both };
}
