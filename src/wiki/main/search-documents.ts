// One document for each note, with its whole text: what the search, the overviews and the plugins see.

import { ownValue } from "../../basics/common/objects";
import { finish, type Steps } from "../../basics/common/steps";
import { isArchived, noteTitle, titleText } from "../common/notes";
import type { SearchDocument } from "../common/records";
import { readProjectConfig } from "./project";
import { type ListedEntry, type ListedNote, listWiki } from "./wiki-listing";

const documents = new WeakMap<ListedNote, SearchDocument>();
const notes = new WeakMap<SearchDocument, ListedNote>();
const unreadable = new WeakSet<object>();

/** Tags and categories of such a document say nothing about the note. */
export function hasUnreadableFrontMatter(document: object): boolean {
  return unreadable.has(document);
}

/** Unchanged notes come back as the same objects; callers must not change them. */
export function getSearchDocuments(projectPath: string, since?: number): SearchDocument[] {
  const reportFolder = (relPath: string, error: Error) => {
    console.warn(
      `[Vrelka Wiki] Unlesbarer Unterordner im Suchindex übersprungen (${relPath}):`,
      error.message,
    );
  };
  return finish(documentsOf(projectPath, listWiki(projectPath, reportFolder, since)));
}

/** In steps, one a note. */
export function* documentsOf(
  projectPath: string,
  listed: readonly ListedEntry[],
): Steps<SearchDocument[]> {
  const categoryIcons = readCategoryIcons(projectPath);
  const result: SearchDocument[] = [];
  function* collect(entries: readonly ListedEntry[]): Steps<void> {
    for (const entry of entries) {
      if (!("node" in entry)) {
        yield* collect(entry.entries);
      } else if (entry.error) {
        console.warn(
          `[Vrelka Wiki] Notiz im Suchindex übersprungen (${entry.node.relPath}):`,
          entry.error.message,
        );
      } else {
        result.push(documentOf(entry, categoryIcons));
        yield;
      }
    }
  }
  yield* collect(listed);
  return result;
}

function readCategoryIcons(projectPath: string): unknown {
  try {
    return readProjectConfig(projectPath)?.categoryIcons;
  } catch {
    return undefined;
  }
}

function documentOf(note: ListedNote, categoryIcons: unknown): SearchDocument {
  const { frontmatter, relPath } = note.node;
  const icon = textOr(frontmatter.icon, textOr(ownValue(categoryIcons, relPath), ""));
  const known = documents.get(note);
  if (known?.icon === icon) return known;
  const document = newDocument(note, icon);
  documents.set(note, document);
  notes.set(document, note);
  if (note.hasUnreadableFrontMatter) unreadable.add(document);
  return document;
}

/** Whoever needs no text doesn't wait for it. Copies of a document hold theirs. */
const BODY = {
  enumerable: true,
  get(this: SearchDocument): string {
    return notes.get(this)?.readBody() ?? "";
  },
};

function newDocument({ node }: ListedNote, icon: string): SearchDocument {
  const { frontmatter, relPath } = node;
  const folders = relPath.split("/").slice(0, -1);
  const mainCategory = textOr(frontmatter.mainCategory, folders[0] ?? "");
  const subCategory = textOr(frontmatter.category, folders.at(-1) ?? "");
  const places = folders.length > 0 ? folders : [...new Set([mainCategory, subCategory])];
  const document: Omit<SearchDocument, "body"> = {
    relPath,
    title: noteTitle(node),
    tags: (frontmatter.tags ?? []) as string[],
    icon,
    category: subCategory || mainCategory,
    mainCategory,
    subCategory,
    categoryPath: places.filter(Boolean).join(" / "),
    archived: isArchived(frontmatter),
    modified: frontmatter.modified || null,
    created: frontmatter.created || null,
  };
  return Object.defineProperty(document as SearchDocument, "body", BODY);
}

/** Pages compare and sort these fields as texts, whatever a foreign note holds there. */
function textOr(value: unknown, fallback: string): string {
  return value ? titleText(value, fallback) : fallback;
}
