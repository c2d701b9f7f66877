import { isSecretName } from '@lumet/core/secret-names'
import { hideKeys, hideSecrets } from '../utils/hide-secrets'
import type { McpToolResult } from './mcp-requests'

type Headers = Record<string, string>

/** Where a key lies, as in `CREDENTIALS_FILE`, is what an error has to say. */
const IS_PLACE = /^(~?\/|\.+[/\\]|[a-z]:\\|[a-z][\w+.-]*:\/\/)/i

function listValues(headers: Headers, isWanted = (_name: string) => true): string[] {
  const values = Object.entries(headers).flatMap(([name, value]) => (isWanted(name) ? value : []))
  return [...values, ...values.map((value) => value.replace(/^\S+ /, ''))]
}

const listKeys = (given: Headers) => listValues(given, isSecretName).filter((value) => !IS_PLACE.test(value))

/** For the text of an error, in which some servers repeat what they were sent. */
export const hideHeaders = (text: string, headers: Headers = {}) => hideSecrets(text, listValues(headers))

/** For what a program says that got its keys in variables. */
export const hideVariables = (text: string, variables: Headers = {}) =>
  hideKeys(Buffer.from(text), listKeys(variables)).toString()

/** For an answer, of which nothing but the keys may change. They came in headers, or in a program's variables. */
export function hideHeaderKeys(result: McpToolResult, given: Headers = {}): McpToolResult {
  const keys = listKeys(given)
  if (keys.length === 0) return result
  const content = result.content.map((block) =>
    block.type === 'text' ? { ...block, text: hideKeys(Buffer.from(block.text), keys).toString() } : block,
  )
  return { ...result, content }
}
