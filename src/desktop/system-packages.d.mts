/**
 * Gives TypeScript the types of the plain JavaScript module beside it.
 */
export const SYSTEM_PACKAGES: Record<string, string>;
export function missingPackages(packages?: Record<string, string>): string[];
