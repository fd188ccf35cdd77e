// Reads and writes desktop entry files, as far as the application's own entries need it.

export type DesktopEntry = ReadonlyMap<string, string>;

/** The "[Desktop Entry]" group alone; the first line of a key counts. */
export function parseDesktopEntry(text: string): DesktopEntry {
  const entry = new Map<string, string>();
  let counts = false;
  for (const line of text.split(/\r?\n/).map((line) => line.trim())) {
    if (line === "" || line.startsWith("#")) continue;
    if (line.startsWith("[") && line.endsWith("]")) {
      counts = line === "[Desktop Entry]";
      continue;
    }
    const end = line.indexOf("=");
    const key = line.slice(0, Math.max(0, end)).trim();
    if (counts && key !== "" && !entry.has(key)) entry.set(key, line.slice(end + 1).trim());
  }
  return entry;
}

/** What a quoted `Exec` argument holds for a program path or an argument. */
export function escapeDesktopExecArg(argument: string): string {
  return argument.replaceAll("%", "%%").replaceAll("\\", "\\\\").replace(/["$`]/g, "\\$&");
}

export function hasControlCharacters(text: string): boolean {
  return /[\r\n\0]/.test(text);
}

export function quoteExecArgument(argument: string): string {
  if (hasControlCharacters(argument)) {
    throw new Error("Ungültige Steuerzeichen (Zeilenumbruch/Null-Byte) im Autostart-Pfad.");
  }
  return `"${escapeDesktopExecArg(argument)}"`;
}

export function buildExecValue(command: string, args: readonly string[]): string {
  return [command, ...args].map(quoteExecArgument).join(" ");
}

/** The program of an `Exec` value; an unquoted one ends at the first blank. */
export function extractExecCommand(exec: string): string {
  const value = exec.trim();
  if (!value.startsWith('"')) return unescapePercent(value.split(" ", 1)[0] ?? "");
  return unescapePercent(readQuoted(value, 0).token);
}

/** Null for a value that no careful writer leaves behind. */
export function parseExecArgvStrict(exec: string): string[] | null {
  const { argv, sound } = splitExec(exec);
  return sound ? argv : null;
}

function splitExec(exec: string): { argv: string[]; sound: boolean } {
  const argv: string[] = [];
  let sound = true;
  let position = 0;
  while (position < exec.length) {
    if (isBlank(exec[position])) {
      position += 1;
      continue;
    }
    if (exec[position] === '"') {
      const { token, end, closed } = readQuoted(exec, position);
      argv.push(unescapePercent(token));
      sound &&= closed && (end === exec.length || isBlank(exec[end]));
      position = end;
    } else {
      const start = position;
      while (position < exec.length && !isBlank(exec[position])) position += 1;
      const token = exec.slice(start, position);
      argv.push(unescapePercent(token));
      sound &&= !token.includes('"');
    }
  }
  return { argv, sound };
}

/** `start` is the place of the opening quote, `end` the one behind the closing quote. */
function readQuoted(text: string, start: number): { token: string; end: number; closed: boolean } {
  let token = "";
  for (let position = start + 1; position < text.length; position += 1) {
    if (text[position] === '"') return { token, end: position + 1, closed: true };
    if (text[position] === "\\") position += 1;
    token += text[position] ?? "";
  }
  return { token, end: text.length, closed: false };
}

function isBlank(character: string | undefined): boolean {
  return character === " " || character === "\t";
}

function unescapePercent(token: string): string {
  return token.replaceAll("%%", "%");
}
