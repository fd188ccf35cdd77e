// What pages may ask of the engine, and how it draws them.
import WebKit from "gi://WebKit2?version=4.1";

export function createSettings(
  usesGraphicsCard: boolean,
  properties: Record<string, boolean> = {},
): WebKit.Settings {
  const settings = new WebKit.Settings({
    enable_webrtc: false,
    enable_media_stream: false,
    enable_page_cache: false,
    enable_dns_prefetching: false,
    javascript_can_open_windows_automatically: false,
    ...properties,
  });
  const { ON_DEMAND, NEVER } = WebKit.HardwareAccelerationPolicy;
  settings.hardware_acceleration_policy = usesGraphicsCard ? ON_DEMAND : NEVER;
  return settings;
}

/** Features of the engine that have no property of their own. */
export function switchOff(settings: WebKit.Settings, names: string[]): void {
  const features = WebKit.Settings.get_all_features();
  for (let index = 0; index < features.get_length(); index += 1) {
    const feature = features.get(index);
    if (names.includes(feature.get_identifier())) settings.set_feature_enabled(feature, false);
  }
}
