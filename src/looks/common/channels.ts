import type {
  DesignList,
  DesignOffer,
  DesignSheet,
  LanguageOffer,
  LanguagePackRecord,
  PackRefusal,
} from "./packs";

export interface LooksRequests {
  /** Waits until the packs have been read. */
  "i18n:getPacks": () => LanguagePackRecord[];
  "i18n:exportTemplate": () =>
    | { ok: true; dir: string; appCount: number; mainCount: number; pluginCount: number }
    | (PackRefusal & { dir?: string });
  "i18n:listAvailable": () => { ok: true; languages: LanguageOffer[] } | PackRefusal;
  "i18n:download": (
    code: string,
  ) => { ok: true; code: string; label: string; enabled: boolean } | PackRefusal;
  "designs:list": () => DesignList;
  "designs:getCss": (key: string) => DesignSheet;
  /** Before the page puts it on, and without a key once it has lived with it. Answers the former one. */
  "designs:setTrial": (key: string | null) => string | null;
  /** Answers an address on the page's own origin. */
  "designs:getImage": (key: string, index: number) => { ok: true; image: string } | PackRefusal;
  "designs:listAvailable": () => { ok: true; designs: DesignOffer[] } | PackRefusal;
  "designs:catalogImage": (
    pluginId: string,
    which: "thumb" | number,
  ) => { ok: true; image: string } | PackRefusal;
  "designs:download": (
    pluginId: string,
  ) => { ok: true; pluginId: string; label: string; enabled: boolean } | PackRefusal;
}

export interface LooksEvents {
  "i18n:packs-changed": LanguagePackRecord[];
}
