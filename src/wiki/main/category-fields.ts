// Keeps `category` and `mainCategory` of notes in step with the folders that hold them. Lists prefer
// these fields to the folder names, so a stale one would keep a note under its old category.
import { type Dirent, readdirSync } from "node:fs";
import { join } from "node:path";
import { isDiskFull, messageOf } from "../../basics/common/errors";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { changeTogether, type TextChange } from "./change-together";
import { planFrontMatterChange } from "./note-files";
import { isNoteName } from "./wiki-paths";

export interface CategoryFields {
  category: string;
  mainCategory: string;
}

/** The fields of a note that lies directly in this folder; both are empty at the top level. */
export function categoryFieldsIn(folderRelPath: string): CategoryFields {
  const names = folderRelPath.split("/");
  return { category: names.at(-1) ?? "", mainCategory: names[0] ?? "" };
}

/**
 * For a category that has come to this place. Other requests go on meanwhile. Never raises; answers false when
 * the disk was too full for some of the notes.
 */
export async function changeNotesBelow(projectPath: string, relPath: string): Promise<boolean> {
  let hadSpace = true;
  await changeTogether(notesBelow(projectPath, relPath), planFields, (note, error) => {
    if (isDiskFull(error)) hadSpace = false;
    logFailure(note, error);
  });
  return hadSpace;
}

/** The same in one go, for a category whose notes hardly ever need it. */
export function updateMovedCategory(projectPath: string, relPath: string): void {
  for (const note of notesBelow(projectPath, relPath)) {
    try {
      const change = planFields(note);
      if (change) atomicWriteFileSync(change.path, change.after);
    } catch (error) {
      logFailure(note, error);
    }
  }
}

interface PlacedNote {
  path: string;
  fields: CategoryFields;
}

/** Leaves `modified` alone: moving a category is no edit of each note in it. */
function planFields({ path, fields }: PlacedNote): TextChange | undefined {
  return planFrontMatterChange(path, ({ frontmatter, invalidFrontmatter }) =>
    invalidFrontmatter ? undefined : { ...frontmatter, ...fields },
  );
}

/** Notes in a folder below a main category belong to that folder, those further down as well. */
function* notesBelow(
  projectPath: string,
  relPath: string,
  fields = categoryFieldsIn(relPath),
): Generator<PlacedNote> {
  for (const entry of entriesOf(join(projectPath, relPath))) {
    const entryRelPath = `${relPath}/${entry.name}`;
    if (entry.isDirectory()) {
      const isMainCategory = !relPath.includes("/");
      const below = isMainCategory ? categoryFieldsIn(entryRelPath) : fields;
      yield* notesBelow(projectPath, entryRelPath, below);
    } else if (entry.isFile() && isNoteName(entry.name)) {
      yield { path: join(projectPath, entryRelPath), fields };
    }
  }
}

function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

function logFailure({ path }: PlacedNote, error: unknown): void {
  console.warn(`[Vrelka Wiki] Kategorie-Felder nicht angepasst (${path}):`, messageOf(error));
}
