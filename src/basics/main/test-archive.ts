// An archive with any names and contents, in a folder that lasts as long as the test that made it.
import { open } from "node:fs/promises";
import { join } from "node:path";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { createZipWriter } from "./zip-writer";

/** Names that end in "/" become folders. */
export async function createTestArchive(files: Record<string, string>): Promise<string> {
  const path = join(createTestWiki().path, "archive.zip");
  const file = await open(path, "w");
  const zip = createZipWriter(file);
  for (const [name, text] of Object.entries(files)) {
    if (name.endsWith("/")) await zip.addFolder(name, new Date());
    else await zip.addFile(name, new Date(), Buffer.from(text));
  }
  await zip.finish();
  await file.close();
  return path;
}
