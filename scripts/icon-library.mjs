// Writes the pictures of the icon library, all drawn in black: the page gives them their colour.
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";

const LINES = "lucide-static";
const LOGOS = "simple-icons";
export const ICON_PACKAGES = [LINES, LOGOS];

/** Pictures that the pages use by their path; nobody can choose them. */
const INTERFACE = {
  "navigation/home-portal": "house",
  "navigation/inbox-dock": "inbox",
  "navigation/archive-cassette": "archive",
  "navigation/knowledge-sprout": "sprout",
  "navigation/inbox": "inbox",
  "actions/pencil": "pencil",
  "actions/palette": "palette",
  "actions/trash": "trash-2",
  "editor/table": "table",
};

/** Where the package has the picture under another name, or only a similar one. */
const OTHER_NAMES = {
  "ai/neural-network": [LINES, "waypoints"],
  "ai/openai": [LINES, "aperture"],
  "os/tux": [LOGOS, "linux"],
};

/** Where no package has one. */
const OWN = {
  "os/windows":
    '<path d="M3 3h8.5v8.5H3zM12.5 3H21v8.5h-8.5zM3 12.5h8.5V21H3zM12.5 12.5H21V21h-8.5z"/>',
};

const SIZE = 'xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24"';
const STROKES =
  'fill="none" stroke="#000" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round"';

export async function writeIconLibrary(root, folder) {
  const pictures = Object.entries(INTERFACE).map(([id, name]) => [id, LINES, name]);
  for (const { id, brand } of await readCatalogue(root)) {
    const [, name] = id.split("/");
    pictures.push([id, ...(OTHER_NAMES[id] ?? [brand ? LOGOS : LINES, name])]);
  }
  await Promise.all(
    pictures.map(async ([id, source, name]) => {
      const drawing = OWN[id] ?? (await readDrawing(root, source, name));
      const look = source === LINES ? `${SIZE} ${STROKES}` : SIZE;
      const path = join(folder, `${id}.svg`);
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, `<svg ${look}>${drawing}</svg>\n`);
    }),
  );
}

async function readCatalogue(root) {
  const { transform } = await import("esbuild");
  const source = await readFile(join(root, "src/note/common/icon-library.ts"), "utf8");
  const { code } = await transform(source, { loader: "ts" });
  const { ICON_LIBRARY } = await import(`data:text/javascript,${encodeURIComponent(code)}`);
  return ICON_LIBRARY;
}

/** What stands inside the picture's outermost element, without its title. */
async function readDrawing(root, source, name) {
  const markup = await readFile(join(root, "node_modules", source, `icons/${name}.svg`), "utf8");
  return markup
    .replace(/^[\s\S]*?<svg[^>]*>|<title>.*<\/title>|<\/svg>\s*$/g, "")
    .replace(/\s*\n\s*/g, "");
}
