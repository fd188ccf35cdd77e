// Runs the Flatpak command. It may wait for a service that never answers, so it gets a limited time.
import { execFile } from "node:child_process";
import { tMain } from "../../i18n/main/i18n-main";

const LIMIT_MS = 10_000;

/** Answers what it printed. The error of a failure says what it complained about, if anything. */
export function runFlatpak(
  args: readonly string[],
  env = process.env,
  limitMs = LIMIT_MS,
): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = {
      env,
      timeout: limitMs,
      killSignal: "SIGKILL",
      maxBuffer: 1024 * 1024,
    } as const;
    execFile("flatpak", args, options, (error, output, complaint) => {
      if (!error) resolve(output);
      else if (typeof error.code === "string") reject(error);
      else reject(new Error(error.killed ? tMain("err.browser.flatpakSilent") : complaint.trim()));
    });
  });
}
