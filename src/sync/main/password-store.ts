// Keeps the sync password of each wiki, encrypted with a key of the user's keychain, outside the wiki's
// folder. It is bound to the server, the user and the certificate setting that it was given for, so
// that a configuration changed from outside never sends it elsewhere.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord, ownValue, withOwnValue, withRenamedKey } from "../../basics/common/objects";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import type { SecretStore } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../../wiki/common/records";

export interface PasswordBinding {
  url: string;
  username: string;
  allowSelfSigned: boolean;
}

/** Without an address the entry was written by an older version and is bound at its first use. */
export interface CredentialEntry {
  enc: string;
  binding: PasswordBinding | null;
}

/** What stood in the store for a wiki before its password was saved. */
export interface PreviousEntry {
  existed: boolean;
  value: unknown;
}

export type BoundPassword =
  | { password: string }
  /** Of a "locked" one, the keychain does not give the key; a "mismatch" was given for another server. */
  | { problem: "none" | "locked" | "mismatch" };

/** By the path of the wiki's folder, exactly as the back end holds it. */
type CredentialStore = Record<string, unknown>;

export interface SyncPasswords {
  canStoreSecurely(): Promise<boolean>;
  savePasswordForProject(
    projectPath: string,
    password: string,
    binding?: Partial<PasswordBinding>,
  ): Promise<PreviousEntry>;
  /** Undoes a save. */
  restorePasswordForProject(projectPath: string, previous: PreviousEntry): void;
  /** `quietly`, a locked keychain asks the user for nothing. */
  resolveBoundPassword(
    projectPath: string,
    config: ProjectConfig,
    quietly?: boolean,
  ): Promise<BoundPassword>;
  /** The wiki has got another folder. */
  followWiki(oldPath: string, newPath: string): void;
  load(): CredentialStore;
  save(store: CredentialStore): void;
}

export function createSyncPasswords(secrets: SecretStore, userDataFolder: string): SyncPasswords {
  const file = join(userDataFolder, "sync-credentials.json");

  function load(): CredentialStore {
    try {
      const store: unknown = JSON.parse(readFileSync(file, "utf8"));
      return isRecord(store) ? store : {};
    } catch {
      return {};
    }
  }

  function save(store: CredentialStore): void {
    makeFolder(userDataFolder, { mode: 0o700 });
    atomicWriteFileSync(file, JSON.stringify(store, null, 2), { mode: 0o600 });
  }

  return {
    load,
    save,
    canStoreSecurely: () => secrets.available(),
    async savePasswordForProject(projectPath, password, binding) {
      if (!(await secrets.available())) throw new Error(tMain("err.sync.noKeyring"));
      const enc = await secrets.encrypt(password ?? "").catch((error: Error) => {
        const details = tMain("err.system.details", { text: error.message });
        throw new Error(`${tMain("err.sync.keyringLocked")}\n\n${details}`, { cause: error });
      });
      const store = load();
      const existed = Object.hasOwn(store, projectPath);
      const previous = { existed, value: existed ? store[projectPath] : null };
      save(withOwnValue(store, projectPath, storedEntry(enc, binding)));
      return previous;
    },
    restorePasswordForProject(projectPath, previous) {
      if (typeof previous?.existed !== "boolean") {
        throw new Error(tMain("err.sync.invalidPrevCreds"));
      }
      save(withOwnValue(load(), projectPath, previous.existed ? previous.value : undefined));
    },
    async resolveBoundPassword(projectPath, config, quietly) {
      const entry = readCredentialEntry(ownValue(load(), projectPath));
      if (!entry) return { problem: "none" };
      const current = bindingOf(config);
      if (!entry.binding) {
        try {
          save(withOwnValue(load(), projectPath, storedEntry(entry.enc, current)));
        } catch {
          // The next use binds it.
        }
      } else if (!sameBinding(entry.binding, current)) return { problem: "mismatch" };
      return secrets.decrypt(entry.enc, quietly).then(
        (password): BoundPassword => ({ password }),
        () => ({ problem: "locked" }),
      );
    },
    followWiki(oldPath, newPath) {
      const store = load();
      if ([oldPath, newPath].some((path) => Object.hasOwn(store, path))) {
        save(withRenamedKey(store, oldPath, newPath));
      }
    },
  };
}

export function readCredentialEntry(value: unknown): CredentialEntry | undefined {
  if (typeof value === "string") return value ? { enc: value, binding: null } : undefined;
  const enc = ownValue(value, "enc");
  if (typeof enc !== "string" || enc === "") return undefined;
  const { url, username, allowSelfSigned } = value as Record<string, unknown>;
  if (typeof url !== "string") return { enc, binding: null };
  return {
    enc,
    binding: { url, username: textOf(username), allowSelfSigned: allowSelfSigned === true },
  };
}

/** What the configuration asks for now. */
export function bindingOf(config: ProjectConfig): PasswordBinding {
  const sync = ownValue(config, "sync");
  return {
    url: textOf(ownValue(sync, "url")),
    username: textOf(ownValue(sync, "username")),
    allowSelfSigned: ownValue(sync, "allowSelfSignedCertificate") === true,
  };
}

export function sameBinding(one: PasswordBinding, other: PasswordBinding): boolean {
  return (
    one.url === other.url &&
    one.username === other.username &&
    one.allowSelfSigned === other.allowSelfSigned
  );
}

function storedEntry(enc: string, binding: Partial<PasswordBinding> | undefined): unknown {
  if (typeof binding?.url !== "string") return enc;
  const { url, username, allowSelfSigned } = binding;
  return { enc, url, username: textOf(username), allowSelfSigned: allowSelfSigned === true };
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
