// The open wiki and its tree, as every view of the page sees them. Note records keep their identity
// from one tree to the next while a note is unchanged, so nobody may write into them.

import type { OpenProject, ProjectConfig, TreeNode } from "../../wiki/common/records";

let project: OpenProject = { path: null, config: null };
let tree: TreeNode[] = [];

export const getProject = (): OpenProject => project;
export const getTree = (): TreeNode[] => tree;

export function setProject(next: OpenProject): void {
  project = next;
}

/** The back end always answers with the whole configuration: it is replaced, never merged. */
export function setProjectConfig(config: ProjectConfig): void {
  project = { ...project, config };
}

export function setTree(next: TreeNode[]): void {
  tree = next;
}
