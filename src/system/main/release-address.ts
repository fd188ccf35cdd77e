// Where the application's releases are published. The package's home page names the repository.

/** Set by the build; empty where the package names none. */
declare const APPLICATION_HOMEPAGE: string;

const REPOSITORY = /(https:\/\/(codeberg\.org|github\.com)\/[^/]+\/[^/]+)\/?$/;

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
