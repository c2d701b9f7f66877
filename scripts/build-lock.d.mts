/**
 * Resolves once the lock is held; the caller must call the result to release it.
 */
export function lockBuild(file: string): Promise<() => void>
