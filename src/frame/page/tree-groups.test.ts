/*
 * Checks which folders of one nested tree start collapsed, for several behaviors and saved lists;
 * spreading the set into an array makes order count too.
 */
import { expect, test } from "vitest";
import type { TreeNode } from "../../wiki/common/records";
import { initialCollapsedGroups } from "./tree-groups";

const folder = (relPath: string, ...children: TreeNode[]): TreeNode => ({
  type: "folder",
  name: relPath.split("/").at(-1) ?? "",
  relPath,
  children,
});
const tree = [folder("A", folder("A/B", folder("A/B/C"))), folder("D", folder("D/E"))];
const all = ["A", "A/B", "A/B/C", "D", "D/E"];

// Restoring keeps "gone", which the tree lacks; with null it collapses all.
test.each([
  ["allOpen", null, []],
  ["topLevelOpen", null, ["A/B", "A/B/C", "D/E"]],
  ["restore", ["D", "gone"], ["D", "gone"]],
  ["restore", null, all],
  ["closed", ["D"], all],
  [undefined, null, all],
])("%s with %j saved collapses %j", (behavior, saved, collapsed) => {
  expect([...initialCollapsedGroups(tree, behavior, saved)]).toEqual(collapsed);
});
