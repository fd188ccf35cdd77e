// The note that a page shows, as the controls of that page see it.
import type { FrontMatter } from "../../wiki/common/records";

/** The controls keep the record: its path follows a rename, its front matter every write. */
export interface ShownNote {
  relPath: string;
  frontmatter: FrontMatter;
}

/** A control of the page's header. */
export interface HeaderPart {
  element: HTMLElement;
  /** Brings it in line with the front matter and the language; text being typed stays. */
  show(): void;
}
