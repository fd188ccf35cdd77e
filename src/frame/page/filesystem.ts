// Every request of the page that concerns the wiki's files. Besides forwarding, it counts the states of
// the notes and hands on each configuration that a request has saved.

import { vrelkaAPI } from "../../bridge/page/api";
import { NOTE_CONFLICT_MARKER } from "../../wiki/common/notes";
import type { NoteNode, ProjectConfig, TreeNode } from "../../wiki/common/records";
import { adoptConfig } from "./live-config";

type Fs = typeof vrelkaAPI.fs;

export const NOTE_CONFLICT = "NOTE_CONFLICT";

/** Counts the states of the wiki's notes. A page that is loaded anew goes on above the last one. */
let revision = Date.now();

/** Names the present state to the back end, which looks through the texts once for each. */
export const textsRevision = (): number => revision;

export function bumpTextsRevision(): void {
  revision += 1;
}

export const getTree = forwarding(() => vrelkaAPI.fs.listTree);
export const getCategories = forwarding(() => vrelkaAPI.fs.listCategories);
export const readNote = forwarding(() => vrelkaAPI.fs.readNote);
export const resolveTemplateVariables = forwarding(() => vrelkaAPI.fs.resolveTemplateVariables);
export const saveAttachment = forwarding(() => vrelkaAPI.fs.saveAttachment);
export const deleteAttachment = forwarding(() => vrelkaAPI.fs.deleteAttachment);
export const keepUnsavedText = forwarding(() => vrelkaAPI.fs.keepUnsavedText);
export const forgetUnsavedText = forwarding(() => vrelkaAPI.fs.forgetUnsavedText);
export const collectNotesByTags = forwarding(() => vrelkaAPI.fs.collectNotesByTags);
export const collectNoteSnapshots = forwarding(() => vrelkaAPI.fs.collectNoteSnapshots);
export const getTrash = forwarding(() => vrelkaAPI.fs.listTrash);
export const openTrashFolder = forwarding(() => vrelkaAPI.fs.openTrashFolder);

export const reorderChildren = savingConfig(() => vrelkaAPI.fs.reorderChildren);
export const setCategoryIcon = savingConfig(() => vrelkaAPI.fs.setCategoryIcon);
export const setProjectSetting = savingConfig(() => vrelkaAPI.fs.setProjectSetting);
export const changeTemplate = savingConfig(() => vrelkaAPI.fs.changeTemplate);

export const createMainCategory = creating(() => vrelkaAPI.fs.createMainCategory);
export const createSubCategory = creating(() => vrelkaAPI.fs.createSubCategory);
export const createNote = creating(() => vrelkaAPI.fs.createNote);
export const writeNoteAnew = creating(() => vrelkaAPI.fs.writeNoteAnew);

export const applyTagOperation = changing(() => vrelkaAPI.fs.applyTagOperation);
export const undoTagOperation = changing(() => vrelkaAPI.fs.undoTagOperation);
export const applyBatchMove = changing(() => vrelkaAPI.fs.applyBatchMove);
export const applyBatchArchive = changing(() => vrelkaAPI.fs.applyBatchArchive);
export const applyBatchTrash = changing(() => vrelkaAPI.fs.applyBatchTrash);
export const undoBatchMove = changing(() => vrelkaAPI.fs.undoBatchMove);
export const renameEntry = changing(() => vrelkaAPI.fs.renameEntry);
export const moveEntry = changing(() => vrelkaAPI.fs.moveEntry);
export const undoMove = changing(() => vrelkaAPI.fs.undoMove);
export const deleteEntry = changing(() => vrelkaAPI.fs.deleteEntry);
export const restoreFromTrash = changing(() => vrelkaAPI.fs.restoreFromTrash);
export const deleteFromTrash = changing(() => vrelkaAPI.fs.deleteFromTrash);
export const emptyTrash = changing(() => vrelkaAPI.fs.emptyTrash);

/** A refused save of a note that was changed elsewhere fails with the code NOTE_CONFLICT. */
export const saveNote: Fs["writeNote"] = async (...given) => {
  try {
    return await writeNote(...given);
  } catch (error) {
    const message = error instanceof Error ? error.message : "";
    const at = message.indexOf(NOTE_CONFLICT_MARKER);
    if (at < 0) throw error;
    const text = message.slice(at + NOTE_CONFLICT_MARKER.length).trim();
    throw Object.assign(new Error(text), { code: NOTE_CONFLICT });
  }
};
const writeNote = changing(() => vrelkaAPI.fs.writeNote);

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

type Request<Given extends unknown[], Answer> = (...given: Given) => Promise<Answer>;

/** The bridge is asked for the request only when it is sent. */
function forwarding<Given extends unknown[], Answer>(
  request: () => Request<Given, Answer>,
): Request<Given, Answer> {
  return (...given) => request()(...given);
}

/** Counts before the request too, so that a view drawn meanwhile asks again. */
function creating<Given extends unknown[], Answer>(
  request: () => Request<Given, Answer>,
): Request<Given, Answer> {
  const send = changing(request);
  return (...given) => {
    bumpTextsRevision();
    return send(...given);
  };
}

function changing<Given extends unknown[], Answer>(
  request: () => Request<Given, Answer>,
): Request<Given, Answer> {
  return async (...given) => {
    const result = await savingConfig(request)(...given);
    bumpTextsRevision();
    return result;
  };
}

function savingConfig<Given extends unknown[], Answer>(
  request: () => Request<Given, Answer>,
): Request<Given, Answer> {
  return async (...given) => {
    const result = await request()(...given);
    const { config } = (result ?? {}) as { config?: ProjectConfig };
    if (config) adoptConfig(config);
    return result;
  };
}
