import { slugify } from './workspace-slug'

const MAX_NUMBER = 20

type CheckSlug = (slug: string) => Promise<{ exists: boolean; path: string }>

/** A name that no workspace of this machine's own folder has yet, for one that lives on a server. */
export async function resolveUniqueSlug(
  name: string,
  check: CheckSlug,
): Promise<{ slug: string; path: string }> {
  const base = slugify(name) || 'remote'
  const numbered = Array.from({ length: MAX_NUMBER - 1 }, (_, i) => `${base}-${i + 2}`)
  let lastPath = ''
  for (const slug of [base, `${base}-remote`, ...numbered]) {
    const { exists, path } = await check(slug)
    if (!exists) return { slug, path }
    lastPath = path
  }
  const slug = `${base}-${Date.now()}`
  return { slug, path: lastPath.replace(/[^\\/]*$/, slug) }
}
