// Finds the process that draws a page. The engine doesn't tell, but it starts the process within the
// call that loads the page: exactly one of our children is new after it.
import type WebKit from "gi://WebKit2?version=4.1";
import { listNames, readText } from "./files";

const owners = new WeakMap<WebKit.WebView, number>();

/** Hand over every call that loads a page. One whose process still runs keeps it. */
export function loadPage(view: WebKit.WebView, load: () => void): void {
  const before = webProcesses();
  load();
  const [started, ...others] = webProcesses().filter((pid) => !before.includes(pid));
  if (started !== undefined && others.length === 0) owners.set(view, started);
}

export function webProcessOf(view: WebKit.WebView): number | null {
  return owners.get(view) ?? null;
}

function webProcesses(): number[] {
  const children = listNames("/proc/self/task").flatMap((thread) =>
    readFacts(`self/task/${thread}/children`).split(" ").filter(Boolean),
  );
  return children
    .filter((pid) => readFacts(`${pid}/cmdline`).includes("WebKitWebProcess"))
    .map(Number);
}

/** Nothing for what has ended since it was listed. */
function readFacts(name: string): string {
  try {
    return readText(`/proc/${name}`);
  } catch {
    return "";
  }
}
