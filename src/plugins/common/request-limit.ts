/** So many requests of one page may run at once. The SDK holds back what comes beside them. */
export const MAX_RUNNING_REQUESTS = 16;

/** The window answers them itself, at once; they don't count. */
export const isAnsweredByWindow = (method: string): boolean => method.startsWith("host.");
