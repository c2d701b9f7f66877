/** A path as somebody typed or pasted it: Windows puts quotes around one that is copied from its file manager. */
export const readTypedPath = (text: string): string => text.trim().replace(/^"(.*)"$/, '$1')
