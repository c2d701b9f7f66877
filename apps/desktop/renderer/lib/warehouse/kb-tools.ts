import { errorText } from '@lumet/core/error-text'

export interface KbBase {
  id: string
  name: string
  /** That of the product, "official", is kept by the app itself. */
  kind: string
  description: string
  docs: number
  chunks: number
  /** Only chats on these data sources find what it holds; without any, all do. */
  datasource_keys?: string[]
}

export interface KbDocument {
  id: string
  title: string
  source: string
  /** "url" when it was fetched from the web. */
  doc_kind: string
  /** A list as JSON. */
  tags: string
  verified_at: string
  chunks: number
}

export type KbChunkStatus = 'active' | 'disabled'

export interface KbChunk {
  id: string
  seq: number
  heading_path: string
  /** A disabled one is not found. */
  status: KbChunkStatus
  content: string
}

export interface KbHit {
  chunk_id: string
  document_id: string
  base_name: string
  title: string
  source: string
  verified_at: string
  heading_path: string
  score: number
  /** The share of the question's words that the passage holds. */
  coverage: number
  snippet: string
}

export interface KbSearchResult {
  /** The method. */
  mode: string
  hits: KbHit[]
}

/** How a document was added, or its text replaced. */
export interface KbAdded {
  chunks?: number
  /** The texts that stay disabled, as what stood in their places was. */
  disabled_though_new?: string[]
}

export function describeChunks({ chunks = 0, disabled_though_new: disabled = [] }: KbAdded): string {
  const note = disabled.length > 0 ? `，其中 ${disabled.length} 个内容已更新但仍为停用，请核对` : ''
  return `${chunks} 个分段${note}`
}

export type KbAnswer<T> = { data: T; error?: undefined } | { error: string }

/** Calls a tool of the knowledge bases. Never fails: what went wrong is part of the answer. */
export async function kb<T = unknown>(tool: string, args?: Record<string, unknown>): Promise<KbAnswer<T>> {
  try {
    const answer = await window.desktopApi.callTavrelKbTool(tool, args)
    return answer.success ? { data: answer.data as T } : { error: answer.error || '调用失败' }
  } catch (error) {
    return { error: errorText(error) || '调用失败' }
  }
}

export const isOfficial = ({ kind }: KbBase): boolean => kind === 'official'
