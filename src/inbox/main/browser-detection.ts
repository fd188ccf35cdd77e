// Finds the web browsers of this machine, on the search path and among the Flatpaks. Only reads.
import { accessSync, constants, statSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import type { BrowserDetectionResult, DetectedBrowser } from "../common/records";
import { type Browser, CHROMIUM_BROWSERS, getTableBrowser } from "./browser-table";
import { runFlatpak } from "./flatpak-command";

/**
 * Only what the search needs, so that Firefox can stand beside the Chromium table without the
 * table's other fields.
 */
type Candidate = Pick<DetectedBrowser, "id" | "name" | "engine"> &
  Pick<Browser, "systemNames" | "flatpakId">;

const CANDIDATES: readonly Candidate[] = [
  ...CHROMIUM_BROWSERS.map((browser) => ({ ...browser, engine: "chromium" as const })),
  {
    id: "firefox",
    name: "Firefox",
    engine: "firefox",
    systemNames: ["firefox"],
    flatpakId: "org.mozilla.firefox",
  },
];

/** What can't be looked at counts as not there; the status tells of Flatpak alone. */
export async function detectBrowsers({
  platform = process.platform,
  env = process.env,
  flatpakLimitMs = undefined as number | undefined,
} = {}): Promise<BrowserDetectionResult> {
  // Other platforms get an answer before the disk is searched or a command is run. The null status
  // means that Flatpak was not asked.
  if (platform !== "linux") {
    return { platform, supported: false, flatpakStatus: null, browsers: [] };
  }
  const onSystem = findSystemBrowsers(env.PATH ?? "");
  const { status, browsers } = await findFlatpakBrowsers(env, flatpakLimitMs);
  return {
    platform,
    supported: true,
    flatpakStatus: status,
    // Stable: of the same browser, the one on the system stays first.
    browsers: [...onSystem, ...browsers].sort(({ id: one }, { id: other }) =>
      one === other ? 0 : one < other ? -1 : 1,
    ),
  };
}

function findSystemBrowsers(searchPath: string): DetectedBrowser[] {
  // Empty and relative entries are dropped, as they would depend on the working directory:
  // "/usr/bin::bin" leaves only "/usr/bin".
  const folders = searchPath.split(":").filter((folder) => isAbsolute(folder));
  return CANDIDATES.flatMap((candidate) => {
    // The folder ranks above the name. Folders /a and /b with names x and y give /a/x, /a/y, /b/x,
    // /b/y, and the first program among them wins, so a browser appears at most once here.
    const paths = folders.flatMap((folder) =>
      candidate.systemNames.map((name) => join(folder, name)),
    );
    const execPath = paths.find(isProgram);
    return execPath ? describe(candidate, { installType: "system", execPath }) : [];
  });
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    // Folders can pass the check for execution too, so the kind is asked as well. `statSync`
    // follows links, so a link to a program counts.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

async function findFlatpakBrowsers(
  env: NodeJS.ProcessEnv,
  limitMs?: number,
): Promise<{
  status: BrowserDetectionResult["flatpakStatus"];
  browsers: DetectedBrowser[];
}> {
  try {
    const list = await runFlatpak(["list", "--app", "--columns=application"], env, limitMs);
    // Whole lines are compared, so an application whose id merely begins like a browser's is not
    // mistaken for it.
    const installed = new Set(list.split("\n").map((line) => line.trim()));
    const browsers = CANDIDATES.flatMap((candidate) => {
      const { flatpakId } = candidate;
      const isInstalled = flatpakId !== null && installed.has(flatpakId);
      return isInstalled ? describe(candidate, { installType: "flatpak", flatpakId }) : [];
    });
    return { status: "ok", browsers };
  } catch (error) {
    // ENOENT is the code for a command that could not be found. Other errors give "failed".
    // Neither is thrown on, so the browsers found on the system still reach the caller.
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
    return { status: isMissing ? "unavailable" : "failed", browsers: [] };
  }
}

function describe(
  { id, name, engine }: Candidate,
  installation: Pick<DetectedBrowser, "installType" | "execPath" | "flatpakId">,
): DetectedBrowser {
  // Without a table entry the three optional marks are left out entirely, and `prepareDetected`
  // then refuses the browser. `verified` is kept separately for each kind of installation.
  const entry = getTableBrowser(id);
  const isFlatpak = installation.installType === "flatpak";
  return {
    id,
    name,
    engine,
    ...installation,
    ...(entry && {
      tableBrowser: true,
      verified: isFlatpak ? entry.verifiedFlatpak : entry.verified,
      ...(entry.blocked && { blocked: true }),
    }),
  };
}
