export interface I18nRequests {
  "i18n:getLanguage": () => unknown;
  "i18n:setLanguage": (language: string) => unknown;
}
