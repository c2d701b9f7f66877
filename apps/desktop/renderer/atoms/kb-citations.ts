import type { KbCitationSummary } from '@lumet/shared/protocol/contracts/knowledge-base'
import { atom } from 'jotai'
import { atomFamily } from 'jotai-family'

/** The passages pinned to each chat. Those of the unsent chat are for the session of its first message. */
export const kbCitationsAtomFamily = atomFamily((_sessionId: string) => atom<KbCitationSummary[]>([]))

/** Two hits of the same name may lie in one document: the passage's id tells them apart. */
export const kbCitationKey = ({ base, doc, chunk, ref }: KbCitationSummary): string =>
  ref.chunkId ?? [base, doc, chunk].join(' / ')
