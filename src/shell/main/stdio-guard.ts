// Keeps the application alive when its console is closed or was never there.

type Stream = Pick<NodeJS.WriteStream, "on">;

export function installStdioGuard(
  streams: (Stream | undefined)[] = [process.stdout, process.stderr],
) {
  for (const stream of streams) {
    if (typeof stream?.on !== "function") continue;
    stream.on("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EPIPE" || error.code === "EIO") return;
      setImmediate(() => {
        throw error;
      });
    });
  }
}
