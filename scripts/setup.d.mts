export const ROOT: string
export const BROWSERS: string[]
/** The first of the commands that this machine has. */
export function findCommand(names: string[]): string | null
