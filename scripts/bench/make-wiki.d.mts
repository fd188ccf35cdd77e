/**
 * Declares the function that writes `count` Markdown notes below `folder`.
 */
export function makeBenchWiki(folder: string, count: number): void;
