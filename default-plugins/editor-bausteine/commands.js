// The application inserts the blocks itself. It asks the plugin only while no note is open.

function refuse() {
  const own = DICT[VrelkaPlugin.language] ?? DICT.en;
  throw new Error(VrelkaPlugin.languageTexts.noNote ?? own.noNote);
}

for (const id of ["insert-blocks", "insert-diagram", "insert-kanban"]) {
  VrelkaPlugin.commands.register(id, refuse);
}
