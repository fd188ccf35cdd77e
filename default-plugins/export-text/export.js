// Saves the open note as plain text.

/** The application takes no longer message from a plugin. */
const MAX_LENGTH = 1_000_000;

/**
 * The application's own text goes first, then the plugin's in the current language, then English.
 */
function t(key, values = {}) {
  const own = DICT[VrelkaPlugin.language] ?? DICT.en;
  const text = VrelkaPlugin.languageTexts[key] ?? own[key];
  return text.replace(/\{(\w+)\}/g, (_, name) => values[name]);
}

VrelkaPlugin.commands.register("save-text", async () => {
  try {
    const { title, body } = await VrelkaPlugin.notes.getCurrent();
    const text = plainText(body);
    // The title is put on top unless the text already begins with it.
    return await save(title, text.startsWith(title) ? text : `${title}\n\n${text}`);
  } catch (error) {
    throw error.code === "TOO_LARGE" ? new Error(t("tooLarge")) : error;
  }
});

async function save(title, content) {
  // Measured as JSON, where escapes count: a line break takes two characters.
  if (JSON.stringify(content).length > MAX_LENGTH) throw new Error(t("tooLarge"));
  // Slashes become hyphens, so "a/b" is suggested as "a-b.txt".
  const suggestedName = `${title.replace(/[\\/]/g, "-").slice(0, 140)}.txt`;
  const { saved, fileName } = await VrelkaPlugin.invoke("files.save", { suggestedName, content });
  return saved ? t("saved", { file: fileName }) : t("cancelled");
}
