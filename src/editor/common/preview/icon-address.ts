// Pictures of the icon library in note texts. They have no size and no number.

const ICON_SOURCE = /^icon:([a-z0-9_-]+\/[a-z0-9._-]+)$/i;
const ICON_PATH = /^assets\/icon-library\/[a-z0-9_-]+\/[a-z0-9._-]+\.svg$/i;

/** The address of the icon that an image source names; nothing for any other source. */
export function iconAddress(source: string): string | undefined {
  if (ICON_PATH.test(source)) return source;
  const icon = ICON_SOURCE.exec(source)?.[1];
  return icon && `assets/icon-library/${icon}.svg`;
}
