/**
 * Types the function for TypeScript callers; it changes env in place, or process.env if none is
 * given.
 */
export function forgetNpm(root: string, env?: NodeJS.ProcessEnv): void
