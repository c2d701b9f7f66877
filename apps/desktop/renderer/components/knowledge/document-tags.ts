/** As they are kept with a document: a list as JSON. */
export function parseTags(text: string): string[] {
  try {
    const tags: unknown = JSON.parse(text || '[]')
    return Array.isArray(tags) ? tags.map(String) : []
  } catch {
    return []
  }
}

/** As they are typed, between commas of any kind. */
export function splitTags(text: string): string[] {
  return text
    .split(/[,，、]/)
    .map((tag) => tag.trim())
    .filter(Boolean)
}
