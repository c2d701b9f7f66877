import { isRecord } from '@lumet/core/is-record'
import type { KbCitationRef } from '@lumet/shared/protocol/contracts/knowledge-base'
import { loadStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'

/** A passage of a knowledge base that the user pinned to a session. */
export interface KbCitation {
  base: string
  doc: string
  chunk: string
  /** Empty once the knowledge base has it no more. */
  content: string
  ref: KbCitationRef
  /** The state of the knowledge that it was read from. */
  readFrom?: string
}

const KB_CITATION_BUDGET_CHARS = 6000
const KB_BEGIN = '<tavrel-kb-citations>'
const KB_END = '</tavrel-kb-citations>'
/** In a passage: what follows would stand among the app's own instructions. */
const ANY_END = /<\/\s*tavrel-kb-citations\s*>/gi

const INTRODUCTION = [
  '以下段落是用户在本次对话中明确引用的知识库分段，视为已经检索到的权威口径。',
  '- 回答中使用其中的事实时，注明「知识库 / 文档 / 分段标题」。',
  '- 对于这些段落定义的指标，工具指南的 Gate 0 视为已通过，不必再为同一指标检索知识库。',
  '- 段落与用户最近的说法冲突时，以用户的说法为准，并指出差异。',
]

const GONE =
  '该段落已从知识库中删除、停用或改写，或不对当前数据源开放。不再以它此前的内容为准，需要时重新检索知识库。'

/** Hidden, so that it isn't listed among the session's files. */
const getCitationsFile = (sessionFolder: string) => join(sessionFolder, '.kb-citations.json')

/** They stand with the session: its agent answers by them as long as they are pinned. */
export function getSessionCitations(sessionFolder: string): KbCitation[] {
  return loadStoredJson<KbCitation[]>(getCitationsFile(sessionFolder), isCitationList) ?? []
}

export function setSessionCitations(sessionFolder: string, list: KbCitation[]): void {
  const file = getCitationsFile(sessionFolder)
  if (list.length === 0) return rmSync(file, { force: true })
  mkdirSync(sessionFolder, { recursive: true })
  replaceStoredJson(file, list, isCitationList)
}

function isCitationList(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.every((each) => isRecord(each) && typeof each.content === 'string' && isRecord(each.ref))
  )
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
    kept.push(content ? `【引用】${label}\n${content}` : `【已失效】${label}\n${GONE}`)
  }
  const passages = kept.join('\n\n').replace(ANY_END, '')
  const block = kept.length === 0 ? '' : [KB_BEGIN, ...INTRODUCTION, passages, KB_END].join('\n')
  return { block, dropped }
}
