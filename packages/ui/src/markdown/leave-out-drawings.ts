const DRAWING = /^ {0,3}(`{3,})(?:chart|mermaid)\b[^]*?(?:^ {0,3}\1`*[ \t]*$|$(?![^]))/gm

/** Charts and diagrams become pictures, in which no word can be found or marked. */
export const leaveOutDrawings = (markdown: string): string => markdown.replace(DRAWING, '')
