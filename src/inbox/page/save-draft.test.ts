// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import {
  type NoteDraft,
  prepareIncomingAppendDraft,
  prepareIncomingNoteDraft,
} from "./incoming-drafts";
import { extendBody, writeDraft } from "./save-draft";

/**
 * Runs drafts through preparing and writing against a faked bridge and checks what reaches the
 * file functions. The fakes are hoisted, so they hang on the window before the imported modules
 * are loaded. Each test starts from the same defaults: an image can be fetched and stored, and
 * every note read is the same one. The tests then change single answers to bring about a conflict
 * or a failed confirmation.
 */
const { fs, incoming } = vi.hoisted(() => {
  const fs = {
    readNote: vi.fn(),
    writeNote: vi.fn(),
    createNote: vi.fn(),
    saveAttachment: vi.fn(),
    deleteAttachment: vi.fn(),
    resolveTemplateVariables: vi.fn(),
  };
  const incoming = { getImagePreview: vi.fn() };
  Object.assign(window, { vrelkaAPI: { fs, incoming } });
  return { fs, incoming };
});

const IMAGE = { id: "a1", type: "image", title: "Rose.png", sourceUrl: "https://a.example/" };
/**
 * The body ends in a Windows line break on purpose, as the draft made from it must hold plain line
 * feeds.
 */
const NOTE = { relPath: "A/B/Beet.md", frontmatter: {}, body: "Salat\r\n", version: "1" };

beforeEach(() => {
  // The reset also removes the answers of the fakes, so the defaults have to be given again below.
  vi.resetAllMocks();
  // The base64 part stands for the bytes 0, 1 and 2, which a later test expects in the attachment.
  const dataUrl = "data:image/png;base64,AAEC";
  incoming.getImagePreview.mockResolvedValue({ fileName: "Rose.png", mimeType: "", dataUrl });
  fs.saveAttachment.mockResolvedValue({ fileName: "Rose-1.png" });
  fs.readNote.mockResolvedValue(NOTE);
});

const target = { relPath: "A/B/Beet.md", body: "Salat\r\nMais", version: "1" };
// In the first row the note's own part keeps its Windows line break and only the added part has
// line feeds. In the second the new text "Kohl" stays and a blank line is put between. The last
// row has lost "Salat" in the draft, so with an equal version the whole draft is taken.
test.each([
  ["as it was", "Salat\nMais\n\n## Rose\n", "Salat\r\nMais\r\n", "1", "Salat\r\nMais\n\n## Rose\n"],
  ["changed elsewhere", "Salat\nMais\n\n## Rose\n", "Kohl\r\n", "2", "Kohl\n\n## Rose\n"],
  ["emptied elsewhere", "Salat\nMais\n\n## Rose\n", "", "2", "## Rose\n"],
  ["edited in the draft", "Mais\n\n## Rose\n", "Salat\r\nMais\r\n", "1", "Mais\n\n## Rose\n"],
])("a note %s is extended", (_how, content, body, version, expected) => {
  expect(extendBody(content, target, { body, version })).toBe(expected);
});

test("a note that was changed on both sides is not written, and leaves no image behind", async () => {
  const draft = await prepareIncomingAppendDraft(IMAGE, NOTE.relPath);
  expect(draft.content).toBe(
    "Salat\n\n## Rose.png\n\n![Bild](incoming-image:a1)\n\nQuelle: https://a.example/\n",
  );
  // Now the draft no longer begins with the old body, and the next line changes the version too;
  // only both together make a conflict.
  draft.content = draft.content.replace("Salat", "Kohl");
  fs.readNote.mockResolvedValue({ ...NOTE, version: "2" });
  await expect(writeDraft(draft, null)).rejects.toThrow("Die Zielnotiz wurde inzwischen geändert.");
  expect(fs.writeNote).not.toHaveBeenCalled();
  // The image had been stored before the conflict was found, so it has to be removed again.
  expect(fs.deleteAttachment).toHaveBeenCalledWith("Rose-1.png");
});

test("a new note names its image and where it comes from", async () => {
  const draft = await prepareIncomingNoteDraft(IMAGE);
  // Doubles the text so that the image is named twice: both places must be replaced, yet the file
  // is stored once.
  draft.content += `\n${draft.content}`;
  draft.title = " ";
  // The path must equal that of the note which the default read returns, or the confirmation would
  // fail.
  fs.createNote.mockResolvedValue({ relPath: NOTE.relPath, frontmatter: {} });
  await writeDraft(draft, "A/B");
  const [category, title, body, options] = fs.createNote.mock.calls[0] ?? [];
  expect([category, title, body]).toEqual([
    "A/B",
    "Neue Notiz",
    "![Bild](attachment:Rose-1.png)\n![Bild](attachment:Rose-1.png)",
  ]);
  expect(options.frontmatterPatch).toEqual({
    origin: {
      type: "incoming",
      incomingId: "a1",
      source: "https://a.example/",
      sourceUrl: "https://a.example/",
      importType: "image",
    },
  });
  expect(fs.saveAttachment).toHaveBeenCalledExactlyOnceWith("Rose.png", new Uint8Array([0, 1, 2]));
});

test("a draft without its image stores none, and a note that can't be read back is reported", async () => {
  const draft: NoteDraft = { ...(await prepareIncomingNoteDraft(IMAGE)), content: "Text" };
  // Reading back still returns "A/B/Beet.md", which is not this path, so the new note counts as
  // unconfirmed.
  fs.createNote.mockResolvedValue({ relPath: "A/B/Neu.md", frontmatter: {} });
  await expect(writeDraft(draft, "A/B")).rejects.toThrow("konnte nicht bestätigt werden");
  expect(fs.saveAttachment).not.toHaveBeenCalled();
});

test("only the template's own variables are filled in", async () => {
  // Replaces the first "{title}" in whatever it is given. The entry's own "{title}" survives only
  // if the entry's content is not part of that text.
  fs.resolveTemplateVariables.mockImplementation(async (text: string, title: string) =>
    text.replace("{title}", title),
  );
  const entry = { id: "b", type: "webpage", title: "Rosen", content: "{title}" };
  const draft = await prepareIncomingNoteDraft(entry, { body: "# {title}\n" });
  expect(draft.content).toBe("# Rosen\n\n## Erfasster Inhalt\n\n{title}");
});
