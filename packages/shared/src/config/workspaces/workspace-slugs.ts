import { basename } from 'node:path'
import { shortHash } from '../../utils/safe-name'

type Entry = { slug: string; rootPath: string }

/**
 * A registered workspace goes by the name of its folder: its sources keep their credentials under it, and addresses name
 * it so. Where another workspace has that name already, a hash of its place follows.
 */
export function giveOwnSlugs(workspaces: Entry[]): void {
  const taken = new Set<string>()
  const isOwn = ({ slug, rootPath }: Entry): boolean =>
    /-[0-9a-f]{8}$/.test(slug ?? '') && slug.slice(0, -9) === basename(rootPath)
  for (const entry of workspaces) {
    // One that was given once is kept: what is stored under it would be lost.
    if (isOwn(entry) && !taken.has(entry.slug)) taken.add(entry.slug)
  }
  for (const entry of workspaces) {
    if (isOwn(entry)) continue
    const name = basename(entry.rootPath) || 'workspace'
    entry.slug = taken.has(name) ? `${name}-${shortHash(entry.rootPath)}` : name
    taken.add(entry.slug)
  }
}
