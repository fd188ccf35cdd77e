// Every request of the page that concerns the wiki's files. Besides forwarding, it counts the states of
// the notes and hands on each configuration that a request has saved.

import { vrelkaAPI } from "../../bridge/page/api";
import type { NoteNode, ProjectConfig, TreeNode } from "../../wiki/common/records";
import { adoptConfig } from "./live-config";

type Fs = typeof vrelkaAPI.fs;

const CONFLICT_MARKER = "VRELKA_WIKI_NOTE_CONFLICT:";
export const NOTE_CONFLICT = "NOTE_CONFLICT";

/** Counts the states of the wiki's notes. A page that is loaded anew goes on above the last one. */
let revision = Date.now();

/** Names the present state to the back end, which looks through the texts once for each. */
export const textsRevision = (): number => revision;

export function bumpTextsRevision(): void {
  revision += 1;
}

export const getTree = forward("listTree");
export const getCategories = forward("listCategories");
export const readNote = forward("readNote");
export const resolveTemplateVariables = forward("resolveTemplateVariables");
export const saveAttachment = forward("saveAttachment");
export const deleteAttachment = forward("deleteAttachment");
export const collectNotesByTags = forward("collectNotesByTags");
export const collectNoteSnapshots = forward("collectNoteSnapshots");
export const getTrash = forward("listTrash");
export const openTrashFolder = forward("openTrashFolder");

export const reorderChildren = savingConfig("reorderChildren");
export const setCategoryIcon = savingConfig("setCategoryIcon");
export const setProjectSetting = savingConfig("setProjectSetting");
export const changeTemplate = savingConfig("changeTemplate");

export const createMainCategory = creating("createMainCategory");
export const createSubCategory = creating("createSubCategory");
export const createNote = creating("createNote");
export const writeNoteAnew = creating("writeNoteAnew");

export const applyTagOperation = changing("applyTagOperation");
export const undoTagOperation = changing("undoTagOperation");
export const applyBatchMove = changing("applyBatchMove");
export const applyBatchArchive = changing("applyBatchArchive");
export const applyBatchTrash = changing("applyBatchTrash");
export const undoBatchMove = changing("undoBatchMove");
export const renameEntry = changing("renameEntry");
export const moveEntry = changing("moveEntry");
export const undoMove = changing("undoMove");
export const deleteEntry = changing("deleteEntry");
export const restoreFromTrash = changing("restoreFromTrash");
export const deleteFromTrash = changing("deleteFromTrash");
export const emptyTrash = changing("emptyTrash");

/** A refused save of a note that was changed elsewhere fails with the code NOTE_CONFLICT. */
export const saveNote: Fs["writeNote"] = async (...given) => {
  try {
    return await writeNote(...given);
  } catch (error) {
    const message = error instanceof Error ? error.message : "";
    const at = message.indexOf(CONFLICT_MARKER);
    if (at < 0) throw error;
    const text = message.slice(at + CONFLICT_MARKER.length).trim();
    throw Object.assign(new Error(text), { code: NOTE_CONFLICT });
  }
};
const writeNote = changing("writeNote");

export function findNode(tree: TreeNode[], relPath: string): TreeNode | null {
  for (const node of tree) {
    if (node.relPath === relPath) return node;
    const below = node.type === "folder" ? findNode(node.children, relPath) : null;
    if (below) return below;
  }
  return null;
}

export function flattenNotes(tree: TreeNode[]): NoteNode[] {
  const notes: NoteNode[] = [];
  const collect = (nodes: TreeNode[]) => {
    for (const node of nodes) {
      if (node.type === "note") notes.push(node);
      else collect(node.children);
    }
  };
  collect(tree);
  return notes;
}

type Send = (...given: unknown[]) => Promise<unknown>;

function forward<Member extends keyof Fs>(member: Member): Fs[Member] {
  return ((...given) => (vrelkaAPI.fs[member] as Send)(...given)) as Send as Fs[Member];
}

/** Counts before the request too, so that a view drawn meanwhile asks again. */
function creating<Member extends keyof Fs>(member: Member): Fs[Member] {
  const send = changing(member) as Send;
  return ((...given) => {
    bumpTextsRevision();
    return send(...given);
  }) as Send as Fs[Member];
}

function changing<Member extends keyof Fs>(member: Member): Fs[Member] {
  const send = forward(member) as Send;
  return (async (...given) => {
    const result = await send(...given);
    bumpTextsRevision();
    return result;
  }) as Send as Fs[Member];
}

type ConfigMember = "reorderChildren" | "setCategoryIcon" | "setProjectSetting" | "changeTemplate";

function savingConfig<Member extends ConfigMember>(member: Member): Fs[Member] {
  const send = forward(member) as Send;
  return (async (...given) => {
    const result = (await send(...given)) as { config?: ProjectConfig } | undefined;
    if (result?.config) adoptConfig(result.config);
    return result;
  }) as Send as Fs[Member];
}
