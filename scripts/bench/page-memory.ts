// The memory of the processes that draw the pages of one application, in megabytes.
import { readdirSync, readFileSync } from "node:fs";

export interface PageMemory {
  resident: number;
  /** What the process has for itself alone. */
  own: number;
}

export function pageMemories(home: string): PageMemory[] {
  return readdirSync("/proc").flatMap((id) => {
    try {
      const read = (name: string) => readFileSync(`/proc/${id}/${name}`, "utf8");
      const isPage =
        read("cmdline").includes("WebKitWebProcess") && read("environ").includes(`HOME=${home}\0`);
      if (!isPage) return [];
      const status = read("status");
      const size = (name: string) =>
        Number(new RegExp(`${name}:\\s+(\\d+)`).exec(status)?.[1]) / 1024;
      return { resident: size("VmRSS"), own: size("RssAnon") };
    } catch {
      // It is no process, or has just ended.
      return [];
    }
  });
}
