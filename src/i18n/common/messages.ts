// Message tables and how both translation engines read them.

/** A tree of texts. A text's key is the path of names that leads to it, joined by ".". */
export interface MessageTable {
  readonly [name: string]: string | MessageTable;
}

export type MessageParameters = Readonly<Record<string, unknown>>;

export type KeyOf<Table> = {
  [Name in keyof Table & string]: Table[Name] extends string
    ? Name
    : `${Name}.${KeyOf<Table[Name]>}`;
}[keyof Table & string];

/** Refuses a key that is written out and stands in no table. One put together at run time may. */
export type CheckedKey<Key extends string, Known extends string> = Key &
  (Record<never, never> extends Record<Key, unknown>
    ? unknown
    : [Key] extends [Known]
      ? unknown
      : { noMessageHasThisKey: Key });

export function findMessage(table: MessageTable | undefined, key: string): string | undefined {
  let node: string | MessageTable | undefined = table;
  for (const name of key.split(".")) {
    if (typeof node !== "object" || !Object.hasOwn(node, name)) return undefined;
    node = node[name];
  }
  return typeof node === "string" ? node : undefined;
}

/** Puts values in place of `{name}`. Without a value of that name the placeholder stays. */
export function fillPlaceholders(text: string, parameters: MessageParameters | undefined): string {
  if (!parameters) return text;
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(parameters, name) ? String(parameters[name]) : placeholder,
  );
}
