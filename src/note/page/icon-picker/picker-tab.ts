// What the picker needs of each of its tabs.

export interface PickerTab {
  label: string;
  searchHint: string;
  /** The attribute of a pill that names its section. */
  pillAttribute: string;
  headingClass: string;
  gridClass: string;
  /** Only those that hold something. */
  sections(): PickerSection[];
  search(query: string): HTMLElement[];
}

export interface PickerSection {
  id: string;
  heading: string;
  /** The text of its pill, where the heading is too long. */
  shortName?: string;
  /** How many icons there are, where it is worth telling. */
  count?: number;
  cells: () => HTMLElement[];
}

export interface PickerRedrawing {
  /** After a change of the sections. Those on the screen stay. */
  showPills(): void;
  /** After a change of what they hold. The star that was pressed stays where it is. */
  showSections(star: HTMLElement): void;
}

export interface PickerActions extends PickerRedrawing {
  /** `text` is what stands for the icon in a note. */
  choose(icon: string, text: string): void;
}
