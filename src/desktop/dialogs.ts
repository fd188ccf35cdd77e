// Native dialogs. In an automated run the answers come from a file instead of a person.
import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import type { Desktop, FileDialogOptions } from "./desktop";
import type { Host } from "./protocol";

type Dialogs = Pick<Desktop, "chooseFolder" | "chooseFile" | "chooseSaveFile" | "showMessage">;

export function createDialogs(host: Host, automation: boolean): Dialogs {
  const answers = automation ? process.env.VRELKA_DIALOG_ANSWERS : undefined;
  const nextAnswer = answers ? readAnswers(answers) : undefined;

  async function choose(kind: "folder" | "open" | "save", options: FileDialogOptions) {
    if (nextAnswer) {
      const answer = nextAnswer(options.title);
      return typeof answer === "string" ? answer : undefined;
    }
    const { parent, ...rest } = options;
    // Without a start the dialog lists recent files: no folder at all, and no button for a new one.
    const start = kind === "folder" ? { defaultPath: homedir() } : {};
    return (await host.ask("chooseFile", kind, { ...start, ...rest }, parent?.id)) ?? undefined;
  }

  return {
    chooseFolder: (options) => choose("folder", options),
    chooseFile: (options) => choose("open", options),
    chooseSaveFile: (options) => choose("save", options),
    async showMessage(options) {
      const cancel = options.cancelId ?? options.buttons.length - 1;
      if (nextAnswer) {
        const answer = nextAnswer(options.message);
        return typeof answer === "number" ? answer : cancel;
      }
      const { parent, ...rest } = options;
      return host.ask("showMessage", { ...rest, cancelId: cancel }, parent?.id);
    },
  };
}

/** The file is read again for every question, so that a test can write its answers one by one. */
function readAnswers(file: string): (question: string) => unknown {
  let given = 0;
  return (question) => {
    const lines = readFileSync(file, "utf8").split("\n").filter(Boolean);
    const line = lines[given];
    if (line === undefined) {
      console.error(`No answer is left in ${file} for the dialog "${question}".`);
      return null;
    }
    given += 1;
    return JSON.parse(line);
  };
}
