// What pages may ask of the engine, and how it draws them.
import WebKit from "gi://WebKit2?version=4.1";

export function createSettings(properties: Record<string, boolean> = {}): WebKit.Settings {
  return new WebKit.Settings({
    enable_webrtc: false,
    enable_media_stream: false,
    enable_page_cache: false,
    enable_dns_prefetching: false,
    javascript_can_open_windows_automatically: false,
    ...properties,
  });
}

/** Features of the engine that have no property of their own. */
export function switchOff(settings: WebKit.Settings, names: string[]): void {
  const features = WebKit.Settings.get_all_features();
  for (let index = 0; index < features.get_length(); index += 1) {
    const feature = features.get(index);
    if (names.includes(feature.get_identifier())) settings.set_feature_enabled(feature, false);
  }
}

/** By layers always where `needed`, else as suits the machine. */
export function chooseDrawing(
  settings: WebKit.Settings,
  usesGraphicsCard: boolean,
  needed = false,
): void {
  const { ON_DEMAND, ALWAYS, NEVER } = WebKit.HardwareAccelerationPolicy;
  const usual = usesGraphicsCard ? ON_DEMAND : NEVER;
  settings.hardware_acceleration_policy = needed ? ALWAYS : usual;
}
