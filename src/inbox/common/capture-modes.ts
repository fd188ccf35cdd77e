// What a clip can contain, in the order in which the settings offer it.

export const WEB_CLIPPER_CAPTURE_MODES = ["selection", "url", "page", "images"] as const;
export type CaptureMode = (typeof WEB_CLIPPER_CAPTURE_MODES)[number];

export const isCaptureMode = (mode: unknown): mode is CaptureMode =>
  WEB_CLIPPER_CAPTURE_MODES.some((known) => known === mode);

export function normalizedCaptureMode(value: unknown): CaptureMode {
  const mode = String(value ?? "").trim();
  return isCaptureMode(mode) ? mode : "selection";
}
