// WebDAV servers for tests: encrypted, with a certificate that nobody has signed.
import { execFileSync, spawn } from "node:child_process";
import { chownSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { request as forward, type IncomingMessage, type ServerResponse } from "node:http";
import { createServer } from "node:https";
import { type AddressInfo, connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { v2 as webdav } from "webdav-server";
import { freePort } from "../../../tests/free-port";

export const TEST_USER = { username: "anna", password: "geheim" };

export interface TestServer {
  /** Without a final slash. */
  url: string;
  /** Where the files of a real server lie on the disk. */
  files?: string;
  /**
   * Sees each request first. It may wait or change what the server holds; "lost" cuts the connection
   * before the server has done anything, "unanswered" after that, and a number is the answer. An address
   * sends the client there, an "endless" answer goes on until the client has enough, and a stream is the
   * answer's text.
   */
  onRequest?: (request: IncomingMessage) => Promise<Interference> | Interference;
  stop(): Promise<void>;
}

type Interference = "lost" | "unanswered" | "endless" | number | URL | Readable | undefined;
type Answer = (request: IncomingMessage, response: ServerResponse) => void;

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
export function startApache({ tags = true } = {}): Promise<TestServer> {
  const modules = ["mpm_event", "authz_core", "dav", "dav_fs"];
  return startProgram({
    name: "Apache",
    command: ["/usr/sbin/apache2", "-D", "FOREGROUND", "-f"],
    configure: ({ folder, port, files, log }) => [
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
    ],
    passOn: ({ headers }) => {
      if (!tags) for (const name of ["if-match", "if-none-match"]) delete headers[name];
    },
  });
}

/** Has no tags, heeds no conditions, and lists no names that begin with a dot. */
export function startNginx(): Promise<TestServer> {
  const folders = ["client_body", "proxy", "fastcgi", "uwsgi", "scgi"];
  return startProgram({
    name: "nginx",
    command: ["/usr/sbin/nginx", "-c"],
    configure: ({ folder, port, files, log }) => [
      "load_module /usr/lib/nginx/modules/ngx_http_dav_ext_module.so;",
      "daemon off;",
      "master_process off;",
      `pid ${folder}/pid;`,
      `error_log ${log};`,
      "events {}",
      "http {",
      "access_log off;",
      ...folders.map((name) => `${name}_temp_path ${folder}/${name};`),
      "dav_ext_lock_zone zone=locks:1m;",
      "server {",
      `listen 127.0.0.1:${port};`,
      `root ${files};`,
      "client_max_body_size 0;",
      "dav_methods PUT DELETE MKCOL;",
      "dav_ext_methods PROPFIND LOCK UNLOCK;",
      "dav_ext_lock zone=locks;",
      "}",
      "}",
    ],
  });
}

interface Program {
  name: string;
  /** The path of the configuration follows. */
  command: [string, ...string[]];
  configure(place: { folder: string; port: number; files: string; log: string }): string[];
  /** May change what the program is asked. */
  passOn?(request: IncomingMessage): void;
}

/** The encryption is ours: the program behind it serves this machine alone. */
async function startProgram({ name, command, configure, passOn }: Program): Promise<TestServer> {
  const folder = mkdtempSync(join(tmpdir(), `${name}-`));
  const files = join(folder, "files");
  mkdirSync(files);
  if (process.getuid?.() === 0) for (const path of [folder, files]) chownSync(path, NOBODY, NOBODY);
  const port = await freePort();
  const log = join(folder, "log");
  const configuration = join(folder, "configuration");
  writeFileSync(configuration, `${configure({ folder, port, files, log }).join("\n")}\n`);
  const [program, ...options] = command;
  const running = spawn(program, [...options, configuration], { stdio: "ignore" });
  const ended = new Promise((resolve) => running.once("exit", resolve));
  while (!(await isReachable(port))) {
    if (running.exitCode !== null) throw new Error(`${name}: ${readFileSync(log, "utf8")}`);
    await delay(20);
  }
  const server = await serve((request, response) => {
    passOn?.(request);
    const { method, url } = request;
    // A connection that waited for this request may be closed just now.
    const headers = { ...request.headers, connection: "close" };
    const passedOn = forward({ port, method, path: url, headers, agent: false }, (answer) => {
      for (const name of ["connection", "keep-alive"]) delete answer.headers[name];
      response.writeHead(answer.statusCode ?? 500, answer.headers);
      answer.pipe(response);
    });
    passedOn.once("error", () => response.destroy());
    request.pipe(passedOn);
  });
  const { stop } = server;
  server.files = files;
  server.stop = async () => {
    await stop();
    running.kill();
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
    if (interference instanceof URL) {
      return response.writeHead(307, { location: interference.href }).end();
    }
    if (interference === "endless") return void Readable.from(zeros()).pipe(response);
    if (interference instanceof Readable) return void interference.pipe(response);
    if (interference === "unanswered") response.end = () => response.destroy();
    answer(request, response);
  };
  const server = createServer(createCertificate(), (request, response) => {
    // Servers tell how long they keep an idle connection. This one keeps it longer, for busy machines.
    response.setHeader("Connection", "keep-alive");
    response.setHeader("Keep-Alive", "timeout=2");
    void interfere(request, response);
  });
  server.keepAliveTimeout = 60_000;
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

function* zeros(): Generator<Buffer> {
  const piece = Buffer.alloc(1024 * 1024);
  for (;;) yield piece;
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
