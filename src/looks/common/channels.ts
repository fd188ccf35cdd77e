export interface LooksRequests {
  "i18n:getPacks": () => unknown;
  "i18n:exportTemplate": () => unknown;
  "i18n:listAvailable": () => unknown;
  "i18n:download": (code: string) => unknown;
  "designs:list": () => unknown;
  "designs:getCss": (key: string) => unknown;
  "designs:getImage": (key: string, index: number) => unknown;
  "designs:listAvailable": () => unknown;
  "designs:catalogImage": (pluginId: string, which: unknown) => unknown;
  "designs:download": (pluginId: string) => unknown;
}

export interface LooksEvents {
  "i18n:packs-changed": unknown;
}
