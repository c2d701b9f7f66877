/*
 * Compares drafts and joins several into one. Two drafts are the same when each goes on from the
 * other, so the order of files doesn't matter.
 */
import type { SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { coerceInputText } from '@/lib/composer/input-text'

/** A pasted file has another path on the server. */
const getFileNames = (draft?: SessionDraft) => (draft?.attachments ?? []).map(({ name }) => name)

export function isSameDraft(one: SessionDraft | undefined, other: SessionDraft | undefined): boolean {
  return goesOn(one, other) && goesOn(other, one)
}

/** Says whether the later draft still has all of the earlier one. */
export function goesOn(earlier: SessionDraft | undefined, later: SessionDraft | undefined): boolean {
  const names = getFileNames(later)
  const hasFiles = getFileNames(earlier).every((name) => names.includes(name))
  // The earlier text may stand anywhere in the later one, and an empty one is always contained.
  return hasFiles && coerceInputText(later?.text).includes(coerceInputText(earlier?.text))
}

export const isEmpty = ({ text, attachments }: SessionDraft): boolean => !text && !attachments?.length

export function joinDrafts(drafts: SessionDraft[]): SessionDraft {
  const attachments = drafts.flatMap((draft) => draft.attachments ?? [])
  // Empty texts are dropped, so "a", "" and "b" give "a" and "b" with one blank line between.
  const text = drafts.flatMap((draft) => coerceInputText(draft.text) || []).join('\n\n')
  return { text, ...(attachments.length > 0 && { attachments }) }
}
