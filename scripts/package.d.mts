import type { KeyObject } from "node:crypto";

export function packingObstacle(): string;
export function packageName(version: string): string;
export function packApplication(options: {
  version: string;
  folder: string;
  settings?: Record<string, string>;
}): Promise<string>;
export function signPackage(file: string, privateKey: KeyObject): Promise<void>;
