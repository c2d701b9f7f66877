/** Quoted names are among them. */
export const TEXTS_AND_COMMENTS = /'(?:[^']|'')*'|"(?:[^"]|"")*"|--.*|\/\*[\s\S]*?\*\//g

/** Spaces in place of texts and comments, whose signs and words mean nothing. */
export const hideTexts = (sql: string) =>
  sql.replace(TEXTS_AND_COMMENTS, (found) => (found.startsWith('"') ? found : ' '.repeat(found.length)))
