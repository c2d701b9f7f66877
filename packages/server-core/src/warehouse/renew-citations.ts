import { getConfigDir } from '@lumet/shared/config/user-folder'
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { getCitationsFile, getSessionCitations, setSessionCitations } from './citations'
import { resolveCitations, type ListChunks } from './resolve-citations'

const changedAt = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0

/**
 * A chat answers by its pinned passages for months, while others correct the documents: what changed since is read
 * anew. False when nothing did.
 */
export async function renewCitations(sessionFolder: string, listChunks: ListChunks): Promise<boolean> {
  const before = getSessionCitations(sessionFolder)
  const knowledge = join(getConfigDir(), 'tavrel_knowledge.sqlite')
  if (before.length === 0 || changedAt(knowledge) <= changedAt(getCitationsFile(sessionFolder))) return false
  const refs = before.map(({ ref }) => ref)
  const { citations } = await resolveCitations(refs, listChunks, before)
  // The user may have pinned others meanwhile.
  if (!isDeepStrictEqual(getSessionCitations(sessionFolder), before)) return false
  const now = before.map((old) => citations.find(({ ref }) => ref === old.ref) ?? { ...old, content: '' })
  setSessionCitations(sessionFolder, now)
  return !isDeepStrictEqual(now, before)
}
