import { isSecretName } from '@lumet/core/secret-names'
import { hideKeys, hideSecrets } from '../utils/hide-secrets'
import type { McpToolResult } from './mcp-requests'

type Headers = Record<string, string>

function listValues(headers: Headers, isWanted = (_name: string) => true): string[] {
  const values = Object.entries(headers).flatMap(([name, value]) => (isWanted(name) ? value : []))
  return [...values, ...values.map((value) => value.replace(/^\S+ /, ''))]
}

/** For the text of an error, in which some servers repeat what they were sent. */
export const hideHeaders = (text: string, headers: Headers = {}) => hideSecrets(text, listValues(headers))

/** For an answer, of which nothing but the keys may change. */
export function hideHeaderKeys(result: McpToolResult, headers: Headers = {}): McpToolResult {
  const keys = listValues(headers, isSecretName)
  if (keys.length === 0) return result
  const content = result.content.map((block) =>
    block.type === 'text' ? { ...block, text: hideKeys(Buffer.from(block.text), keys).toString() } : block,
  )
  return { ...result, content }
}
