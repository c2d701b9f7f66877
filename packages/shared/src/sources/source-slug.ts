export const SOURCE_SLUG_REGEX = /^[a-z0-9]+(?:-[a-z0-9]+)*$/

/** A slug is a folder name: whoever builds a path from one that came from outside calls this first. */
export function assertValidSourceSlug(slug: string): void {
  if (!SOURCE_SLUG_REGEX.test(slug)) throw new Error(`Invalid source slug: ${JSON.stringify(slug)}`)
}

/** Sources that the app itself provides; no folder may take their place. */
const BUILTIN_SOURCE_SLUGS = ['lumet-agents-docs']

export function isBuiltinSource(slug: string): boolean {
  return BUILTIN_SOURCE_SLUGS.includes(slug)
}
