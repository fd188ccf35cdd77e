// Starts the application: first the process of the windows, which takes longest to get ready, and
// meanwhile the back end. So this imports as little as it can.
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { makeFolder } from "./basics/main/make-folder";
import { type HostProcess, startHostProcess } from "./desktop/host-process";
import { acquireSingleInstance, type InstanceLock } from "./desktop/single-instance";
import { installStdioGuard } from "./shell/main/stdio-guard";
import { forgetForeignAppImage } from "./system/main/foreign-appimage";

/** What the back end goes on with. */
export interface Beginning {
  readonly packaged: boolean;
  /** A development run, with a profile of its own. */
  readonly dev: boolean;
  readonly commandLine: readonly string[];
  readonly paths: {
    readonly application: string;
    /** Holds the built scripts. */
    readonly scripts: string;
    readonly pages: string;
    readonly userData: string;
  };
  /** Why the profile can't be used; there is no lock then. */
  profileError?: unknown;
  instanceLock?: InstanceLock;
  /** None for a start that only prepares a browser. */
  hostProcess?: HostProcess;
  /** Called with a second start's permission to bring a window to the front. */
  onSecondStart(activationToken: string): void;
  /** The permission of one that came before anybody listened. */
  earlySecondStart?: string;
}

const PREPARE_BROWSER = "--install-brave-web-clipper";

export async function startApplication({ packaged }: { packaged: boolean }): Promise<void> {
  installStdioGuard();
  const beginning = describe(packaged);
  // Whatever is started from here on would take it over.
  forgetForeignAppImage(beginning.paths.application);
  await begin(beginning);
  const { instanceLock, profileError } = beginning;
  // The application runs already, and its window has come to the front.
  if (!instanceLock && !profileError) return;
  const { startBackEnd } = await import("./main");
  await startBackEnd(beginning);
}

function describe(packaged: boolean): Beginning {
  const commandLine = process.argv.slice(2);
  const dev = !packaged && commandLine.includes("--dev");
  const scripts = dirname(fileURLToPath(import.meta.url));
  const paths = {
    application: dirname(scripts),
    scripts,
    pages: join(scripts, "pages"),
    userData: userDataFolder(dev),
  };
  return {
    packaged,
    dev,
    commandLine,
    paths,
    onSecondStart(activationToken) {
      this.earlySecondStart = activationToken;
    },
  };
}

async function begin(beginning: Beginning): Promise<void> {
  const { commandLine, paths } = beginning;
  try {
    makeFolder(paths.userData, { mode: 0o700 });
  } catch (error) {
    beginning.profileError = error;
    beginning.hostProcess = startHost(beginning);
    return;
  }
  const reveal = (activationToken: string) => beginning.onSecondStart(activationToken);
  const lock = await acquireSingleInstance(paths.userData, reveal);
  if (!lock) return;
  beginning.instanceLock = lock;
  if (!commandLine.includes(PREPARE_BROWSER)) beginning.hostProcess = startHost(beginning);
}

function startHost({ commandLine, paths }: Beginning): HostProcess {
  return startHostProcess(join(paths.scripts, "host.js"), {
    pagesFolder: paths.pages,
    dataFolder: join(paths.userData, "pages"),
    automation: commandLine.includes("--automation"),
  });
}

function userDataFolder(dev: boolean): string {
  if (dev) return join(homedir(), ".vrelka-wiki-dev-settings");
  return join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "vrelka-wiki");
}
