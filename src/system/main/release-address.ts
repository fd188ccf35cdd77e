// Where the application's releases are published. The package's home page names the repository.

/** Set by the build; empty where the package names none. */
declare const APPLICATION_HOMEPAGE: string;
declare const APPLICATION_UPDATE_FEED: string;

const REPOSITORY = /(https:\/\/(codeberg\.org|github\.com)\/([^/]+\/[^/]+))\/?$/;
const FEEDS: Record<string, string> = {
  "codeberg.org": "https://codeberg.org/api/v1/repos/",
  "github.com": "https://api.github.com/repos/",
};

/** The page of a version, or of all releases; null when the home page is no repository. */
export function getUpdateReleaseUrl(
  version: string | null = null,
  homepage = APPLICATION_HOMEPAGE,
): string | null {
  const [, repository, service] = REPOSITORY.exec(homepage) ?? [];
  if (!repository) return null;
  const releases = `${repository}/releases`;
  if (version) return `${releases}/tag/v${version}`;
  return service === "github.com" ? `${releases}/latest` : releases;
}

/** The record of one release, for programs; null where nothing is published. */
export function getReleaseFeed(
  release: "latest" | `tags/v${string}`,
  { homepage = APPLICATION_HOMEPAGE, feed = APPLICATION_UPDATE_FEED } = {},
): string | null {
  const [, , service = "", name] = REPOSITORY.exec(homepage) ?? [];
  const releases = feed || (name && `${FEEDS[service]}${name}/releases`);
  return releases ? `${releases}/${release}` : null;
}
