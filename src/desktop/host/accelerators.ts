// Key combinations of menu items, written like "CmdOrCtrl+Shift+I".
import Gdk from "gi://Gdk?version=3.0";

export interface Accelerator {
  key: number;
  modifiers: number;
}

const { CONTROL_MASK, SHIFT_MASK, MOD1_MASK, SUPER_MASK } = Gdk.ModifierType;

const MODIFIERS: Record<string, number> = {
  cmdorctrl: CONTROL_MASK,
  commandorcontrol: CONTROL_MASK,
  ctrl: CONTROL_MASK,
  control: CONTROL_MASK,
  shift: SHIFT_MASK,
  alt: MOD1_MASK,
  super: SUPER_MASK,
  meta: SUPER_MASK,
};

/**
 * The last part is the key, all before it are modifiers: "CmdOrCtrl+Shift+I" gives the key "i"
 * with control and shift. One unknown name makes the whole text undefined. So does "Ctrl++", whose
 * empty part is no modifier.
 */
export function parseAccelerator(text: string): Accelerator | undefined {
  const names = text.split("+");
  const keyName = names.pop() ?? "";
  const masks = names.map((name) => MODIFIERS[name.toLowerCase()]);
  // Single letters become small because `isPressed` compares with the small form; longer names
  // keep their case.
  const key = Gdk.keyval_from_name(keyName.length === 1 ? keyName.toLowerCase() : keyName);
  if (masks.includes(undefined) || key === Gdk.KEY_VoidSymbol) return undefined;
  return { key, modifiers: masks.reduce<number>((sum, mask) => sum | (mask ?? 0), 0) };
}

export function isPressed({ key, modifiers }: Accelerator, event: Gdk.Event): boolean {
  const [, state] = event.get_state();
  const held = state & (CONTROL_MASK | SHIFT_MASK | MOD1_MASK | SUPER_MASK);
  if (held !== modifiers) return false;
  const [, pressed] = event.get_keyval();
  if (Gdk.keyval_to_lower(pressed) === key) return true;
  // On a keyboard with other letters the key counts that carries the letter on a Latin one.
  const [, code] = event.get_keycode();
  const keymap = Gdk.Keymap.get_for_display(Gdk.Display.get_default());
  const [, entries] = keymap.get_entries_for_keyval(key);
  return pressed > LAST_LATIN && entries.some((entry) => entry.keycode === code);
}

/**
 * Up to here key values are Latin-1 characters, and a key that types one counts by its letter, not
 * its place.
 */
const LAST_LATIN = 0xff;
