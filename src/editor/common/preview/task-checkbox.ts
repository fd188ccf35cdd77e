// The token of a task's checkbox; the sanitiser admits no inputs, so they are inserted after it.
import type { Placeholders } from "./placeholders";

export function taskCheckbox({ prefix, sources }: Placeholders, checked: boolean): string {
  const token = `${prefix}TASKCHECKBOX${checked ? 1 : 0}@@`;
  sources.set(token, checked ? "[x]" : "[ ]");
  return token;
}
