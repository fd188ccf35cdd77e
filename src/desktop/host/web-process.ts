// Finds the process that draws a page. The engine doesn't tell, but it starts one for each window, in
// the order in which their pages load.
import type WebKit from "gi://WebKit2?version=4.1";
import { listNames, readText } from "./files";

const owners = new Map<WebKit.WebView, number>();

/** Call when a page of this view has begun to load. */
export function noteWebProcess(view: WebKit.WebView): void {
  const running = webProcesses();
  const current = owners.get(view);
  if (current !== undefined && running.includes(current)) return;
  const taken = [...owners.values()];
  const free = running.find((pid) => !taken.includes(pid));
  if (free === undefined) owners.delete(view);
  else owners.set(view, free);
}

export function forgetWebProcess(view: WebKit.WebView): void {
  owners.delete(view);
}

export function webProcessOf(view: WebKit.WebView): number | null {
  return owners.get(view) ?? null;
}

function webProcesses(): number[] {
  const children = listNames("/proc/self/task").flatMap((thread) =>
    readText(`/proc/self/task/${thread}/children`).split(" ").filter(Boolean),
  );
  return children
    .filter((pid) => readText(`/proc/${pid}/cmdline`).includes("WebKitWebProcess"))
    .map(Number)
    .sort((one, other) => one - other);
}
