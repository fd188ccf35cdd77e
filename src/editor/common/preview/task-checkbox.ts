// The token of a task's checkbox; the sanitiser admits no inputs, so they are inserted after it.
import type { Placeholders } from "./placeholders";

export function taskCheckbox({ prefix }: Placeholders, checked: boolean): string {
  return `${prefix}TASKCHECKBOX_${checked ? 1 : 0}@@`;
}
