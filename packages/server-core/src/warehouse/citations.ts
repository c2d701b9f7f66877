import type { KbCitationRef } from '@lumet/shared/protocol/contracts/knowledge-base'

/** A passage of a knowledge base that the user pinned to a session. */
export interface KbCitation {
  base: string
  doc: string
  chunk: string
  content: string
  ref: KbCitationRef
}

const KB_CITATION_BUDGET_CHARS = 6000
const KB_BEGIN = '<tavrel-kb-citations>'
const KB_END = '</tavrel-kb-citations>'

const INTRODUCTION = [
  '以下段落是用户在本次对话中明确引用的知识库分段，视为已经检索到的权威口径。',
  '- 回答中使用其中的事实时，注明「知识库 / 文档 / 分段标题」。',
  '- 对于这些段落定义的指标，工具指南的 Gate 0 视为已通过，不必再为同一指标检索知识库。',
  '- 段落与用户最近的说法冲突时，以用户的说法为准，并指出差异。',
]

// They live as long as the process: pins are about the conversation of the moment.
const citations = new Map<string, KbCitation[]>()
const firstIds = new Map<string, string>()

/** The same for all ids that a session has had: what was begun under an earlier one still reaches it. */
export function getCitationKey(sessionId: string): string {
  return firstIds.get(sessionId) ?? sessionId
}

export function getSessionCitations(sessionId: string): KbCitation[] {
  return citations.get(getCitationKey(sessionId)) ?? []
}

export function setSessionCitations(sessionId: string, list: KbCitation[]): void {
  if (list.length > 0) citations.set(getCitationKey(sessionId), list)
  else citations.delete(getCitationKey(sessionId))
}

export function forgetTavrelSession(sessionId: string): void {
  citations.delete(getCitationKey(sessionId))
  firstIds.delete(sessionId)
}

/** What the new id already has stays. */
export function renameTavrelSession(previousId: string, newId: string): void {
  if (previousId === newId) return
  const own = citations.get(newId)
  citations.delete(newId)
  firstIds.set(newId, getCitationKey(previousId))
  if (own) setSessionCitations(newId, own)
}

/** As many passages as the budget takes; a long one that doesn't fit leaves room for shorter ones behind it. */
export function composeCitationBlock(list: KbCitation[]): { block: string; dropped: string[] } {
  let used = 0
  const kept: string[] = []
  const dropped: string[] = []
  for (const { base, doc, chunk, content } of list) {
    const label = [base, doc, chunk].join(' / ')
    if (used + content.length > KB_CITATION_BUDGET_CHARS) {
      dropped.push(label)
      continue
    }
    used += content.length
    kept.push(`【引用】${label}\n${content}`)
  }
  const block = kept.length === 0 ? '' : [KB_BEGIN, ...INTRODUCTION, kept.join('\n\n'), KB_END].join('\n')
  return { block, dropped }
}
