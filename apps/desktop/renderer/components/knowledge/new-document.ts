/*
 * Turns the raw fields of the add form into one tool call with its arguments, or into an error
 * text. The origin decides which field is required, and a field that belongs to another origin is
 * left out of the call.
 */
import { toPlainAddress } from '@lumet/core/half-width'
import { readTypedPath } from '@lumet/core/typed-path'
import { splitTags } from './document-tags'

export type DocumentOrigin = 'text' | 'file' | 'url'

export interface NewDocument {
  title: string
  tags: string
  content: string
  source: string
  path: string
  url: string
}

export const NO_DOCUMENT: NewDocument = { title: '', tags: '', content: '', source: '', path: '', url: '' }

type AddCall = { tool: string; args: Record<string, unknown>; error?: undefined } | { error: string }

/** The call that adds what was typed into the form, or what is missing in it. */
export function toAddCall(baseId: string, origin: DocumentOrigin, document: NewDocument): AddCall {
  const tags = splitTags(document.tags)
  const [title, source] = [document.title.trim(), document.source.trim()]
  // Title and tags are sent only when filled, since spreading an empty string or false adds no
  // key. With a blank title and no tags this is just the base_id.
  const args = { base_id: baseId, ...(title && { title }), ...(tags.length > 0 && { tags }) }
  if (origin === 'url') {
    const url = toPlainAddress(document.url)
    if (!/^https?:\/\//i.test(url)) return { error: '请填写 http/https URL' }
    return { tool: 'kb_add_document_from_url', args: { ...args, url } }
  }
  if (origin === 'file') {
    const path = readTypedPath(document.path)
    if (!path) return { error: '请填写本地文件路径' }
    return { tool: 'kb_add_document_from_file', args: { ...args, path } }
  }
  // Only the check trims the content; it is sent as typed, with its leading spaces and line
  // breaks.
  if (!title || !document.content.trim()) return { error: '请填写标题与内容' }
  return {
    tool: 'kb_add_document',
    args: { ...args, content: document.content, ...(source && { source }) },
  }
}
