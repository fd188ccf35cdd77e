import type { KeyObject } from "node:crypto";

export function zip(files: Record<string, string | Uint8Array>): Promise<Buffer>;
export function signPackage(archive: Uint8Array, keys: readonly KeyObject[]): Buffer;
export function extensionId(key: KeyObject): string;
export function publicKey(key: KeyObject): Buffer;
