import { isRecord } from '@lumet/core/is-record'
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

function hideWithin(value: unknown, keys: readonly string[]): unknown {
  if (typeof value === 'string') return hideKeys(Buffer.from(value), keys).toString()
  if (Array.isArray(value)) return value.map((item) => hideWithin(item, keys))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, hideWithin(part, keys)]))
}

/**
 * For an answer, of which nothing but the keys may change. They came in headers, or in a program's variables. Many servers
 * say the same twice, as a text and as a record.
 */
export function hideHeaderKeys(result: McpToolResult, given: Headers = {}): McpToolResult {
  const keys = listKeys(given)
  return keys.length === 0 ? result : (hideWithin(result, keys) as McpToolResult)
}
