export const SOURCE_SLUG_REGEX = /^[a-z0-9]+(?:-[a-z0-9]+)*$/

/** A slug is a folder name: whoever builds a path from one that came from outside calls this first. */
export function assertValidSourceSlug(slug: string): void {
  if (!SOURCE_SLUG_REGEX.test(slug)) throw new Error(`Invalid source slug: ${JSON.stringify(slug)}`)
}

export const DOCS_SOURCE_SLUG = 'lumet-agents-docs'

/** Sources that the app itself provides; no folder may take their place. */
export function isBuiltinSource(slug: string): boolean {
  return slug === DOCS_SOURCE_SLUG
}

/** Names of the app's own servers: the tools of a source that goes by one would pass as the app's. */
const RESERVED_SOURCE_SLUGS = ['session', DOCS_SOURCE_SLUG, 'tavrel']

export function isReservedSourceSlug(slug: string): boolean {
  return RESERVED_SOURCE_SLUGS.includes(slug)
}
