// What the sync keeps in a wiki's configuration, and what a page sends to reach a server.

/** The record under the key "sync" of a wiki's configuration; a missing key means its default. */
export interface SyncSettings {
  /** Written when the wiki is made; the sync itself does not read it. */
  enabled?: boolean;
  /** Without an address there is no sync. */
  url?: string;
  username?: string;
  allowSelfSignedCertificate?: boolean;
  autoSync?: { enabled: boolean; intervalMinutes: number };
}

export interface SyncCredentials {
  url: string;
  username: string;
  /** Empty text asks for the stored password. */
  password: string;
  allowSelfSigned: boolean;
}
