import { createServer } from "node:net";

const FIRST = 20_000;
const COUNT = 10_000;

/**
 * For who uses it only later: it lies below the ports that the system gives to everybody who asks for any.
 * Such a one could belong to another test by then.
 */
export async function freePort(): Promise<number> {
  for (;;) {
    const port = FIRST + Math.floor(Math.random() * COUNT);
    if (await isFree(port)) return port;
  }
}

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer().once("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });
}
