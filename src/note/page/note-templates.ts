// The templates that a new note can start with: the built-in ones and those that the wiki keeps.
import type { NoteTemplate } from "../../frame/page/features";
import { changeTemplate } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";

const BUILTIN = ["leer", "setup", "problem", "checkliste"] as const;

/** What a note starts with when nobody is asked. */
export const defaultTemplate = (): NoteTemplate => localizedTemplate("leer");

export const builtinTemplates = (): NoteTemplate[] => BUILTIN.map(localizedTemplate);

/** Copies: what the configuration holds is never changed in place. */
export function customTemplates(
  config: ProjectConfig | null = state.project.config,
): NoteTemplate[] {
  const stored = config?.customTemplates;
  return Array.isArray(stored)
    ? stored.map((template) => ({ key: "", label: "", body: "", ...template }))
    : [];
}

/** Null deletes the template. Answers all that the wiki has then, also those added elsewhere. */
export async function changeCustomTemplate(
  key: string,
  change: Partial<NoteTemplate> | null,
): Promise<NoteTemplate[]> {
  const { config } = await changeTemplate(key, change);
  return customTemplates(config);
}

function localizedTemplate(key: (typeof BUILTIN)[number]): NoteTemplate {
  const text = (part: "label" | "body") => t(`templates.builtin.${key}.${part}`);
  return { key, label: text("label"), body: text("body") };
}
