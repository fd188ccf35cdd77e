// The menu of the title bar that changes the language of the whole application.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { getLanguage, getSupportedLanguages, setLanguage, t } from "../../../i18n/page/i18n";
import { refreshLanguageDependentUi, updateDynamicI18nTexts } from "../language";
import { updateWikiSettings } from "../live-config";
import { openSettingsWindow } from "../settings-opener";
import { els } from "../state";
import { chooseFromMenu } from "./menu-button";

/** Leads to the settings, where further languages are installed. */
const MORE_LANGUAGES = "__more";

export function wireLanguageMenu(): void {
  const button = els.titlebarLangBtn;
  button.addEventListener("click", async (event) => {
    event.stopPropagation();
    const choice = await showLanguageMenu(button);
    if (choice === MORE_LANGUAGES) await openSettingsWindow("plugins");
    else if (choice !== null && choice !== getLanguage()) await switchLanguage(choice);
  });
}

/** Completes with a language code, with "__more", or with null when the menu was dismissed. */
export async function showLanguageMenu(anchor: HTMLElement): Promise<string | null> {
  const current = getLanguage();
  const entries = getSupportedLanguages().map(({ code, flag, label }) =>
    entryHtml(code, `${flag} ${label}`, code === current),
  );
  const chosen = await chooseFromMenu(anchor, {
    className: "context-menu titlebar-lang-menu",
    html: [...entries, entryHtml(MORE_LANGUAGES, t("languages.moreLanguages"))].join(""),
    label: t("languages.menuLabel"),
  });
  return chosen?.choice ?? null;
}

async function switchLanguage(language: string): Promise<void> {
  setLanguage(language);
  updateDynamicI18nTexts();
  // The back end translates what plugins show, which is drawn again next.
  await vrelkaAPI.i18n.setLanguage(language).catch(() => {});
  refreshLanguageDependentUi();
  await updateWikiSettings({ language });
}

function entryHtml(choice: string, text: string, isCurrent = false): string {
  const checked = choice === MORE_LANGUAGES ? "" : ` aria-checked="${isCurrent}"`;
  return [
    `<button type="button" data-choice="${escapeHtml(choice)}"${checked}>`,
    `<span class="lang-check" aria-hidden="true">${isCurrent ? "✓" : ""}</span>`,
    `<span>${escapeHtml(text)}</span></button>`,
  ].join("");
}
