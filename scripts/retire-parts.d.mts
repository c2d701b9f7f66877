/**
 * `written` holds bare names within `folder`; other entries there may be deleted.
 */
export function retireParts(folder: string, written: string[]): void
