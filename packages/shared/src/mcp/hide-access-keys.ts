import { isRecord } from '@lumet/core/is-record'
import { isSecretName } from '@lumet/core/secret-names'
import { createKeyHider, hideSecrets } from '../utils/hide-secrets'
import type { McpToolResult } from './mcp-requests'

type Values = Record<string, string>

/** What a server is given with each request, or a program in its variables. Some repeat it in what they say. */
export interface ServerAccess {
  headers?: Values
  env?: Values
}

/** Where a key lies, as in `CREDENTIALS_FILE`, is what an error has to say. */
const IS_PLACE = /^(~?\/|\.+[/\\]|[a-z]:\\|[a-z][\w+.-]*:\/\/)/i

/** Also without the first word, as of `Bearer …`. */
function listValues(given: Values, isWanted = (_name: string) => true): string[] {
  const values = Object.entries(given).flatMap(([name, value]) => (isWanted(name) ? value : []))
  return [...values, ...values.map((value) => value.replace(/^\S+ /, ''))]
}

const listKeys = (given: Values) => listValues(given, isSecretName).filter((value) => !IS_PLACE.test(value))

/** For the text of an error. */
export const hideInError = (text: string, { headers = {}, env = {} }: ServerAccess): string =>
  createKeyHider(listKeys(env))(hideSecrets(text, listValues(headers)))

function hideWithin(value: unknown, hide: (text: string) => string): unknown {
  if (typeof value === 'string') return hide(value)
  if (Array.isArray(value)) return value.map((item) => hideWithin(item, hide))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, hideWithin(part, hide)]))
}

/** For an answer, of which nothing but the keys may change. Many servers say the same twice, as a text and as a record. */
export function hideInAnswer(result: McpToolResult, { headers = {}, env = {} }: ServerAccess): McpToolResult {
  const keys = [...listKeys(headers), ...listKeys(env)]
  return keys.length === 0 ? result : (hideWithin(result, createKeyHider(keys)) as McpToolResult)
}
