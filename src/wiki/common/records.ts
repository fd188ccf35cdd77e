// The records of a wiki that both processes know.

/** Front matter holds whatever the file holds; the application writes only a few keys. */
export type FrontMatter = Record<string, unknown>;

/** Keys are owned by the features; a missing key means its default. */
export type ProjectConfig = Record<string, unknown>;

export interface OpenProject {
  path: string | null;
  config: ProjectConfig | null;
}

export interface NoteRecord {
  relPath: string;
  frontmatter: FrontMatter;
  body: string;
  /** SHA-256 of the body; a write that presents another one is refused as a conflict. */
  version: string;
  /** The file must not be rewritten: its front matter is broken or its text is damaged. */
  invalidFrontmatter?: true;
  frontmatterError?: string;
  damage?: TextDamage;
}

/** What keeps a file's text from being written back as it was read. */
export type TextDamage = "notUtf8" | "holdsNul";

export interface WrittenNote {
  relPath: string;
  frontmatter: FrontMatter;
  version: string;
}

export interface FolderNode {
  type: "folder";
  name: string;
  relPath: string;
  icon?: string;
  children: TreeNode[];
}

export interface NoteNode {
  type: "note";
  name: string;
  relPath: string;
  icon?: string;
  frontmatter: FrontMatter;
}

export type TreeNode = FolderNode | NoteNode;

export interface SearchDocument {
  relPath: string;
  title: string;
  body: string;
  tags: string[];
  icon: string;
  category: string;
  mainCategory: string;
  subCategory: string;
  categoryPath: string;
  archived: boolean;
  modified: unknown;
  created: unknown;
}

export interface SavedConfig {
  saved: true;
  config: ProjectConfig;
}
