/*
 * Decides by its first word whether SQL may become a tool call, and turns a tool's raw answer into
 * a success or error value. Both result functions read the answer through `textOfResult`; one then
 * parses the text as JSON, the other leaves it as it is.
 */
import { isRecord } from '@lumet/core/is-record'
import type { TavrelToolResult } from '@lumet/shared/warehouse/data-source-types'

export const WRITE_REFUSAL =
  'Write operations (DDL/DML) are not available on this path. Use the agent session or the Ontology Init flow.'

const WRITE_WORDS = ['CREATE', 'ALTER', 'DROP', 'INDEX', 'TRUNCATE', 'INSERT', 'UPDATE', 'DELETE']

/** A first look only: the server's connections can't write. */
export function isWriteStatement(sql: string): boolean {
  // Only the start counts: " drop table t" is a write, while a SELECT that compares a column with
  // 'DELETE' is not.
  const start = sql.trim().toUpperCase()
  return WRITE_WORDS.some((word) => start.startsWith(word))
}

export function sqlToMcpTool(sql: string): { toolName: string; toolArguments: { query: string } } | null {
  return isWriteStatement(sql) ? null : { toolName: 'execute_select_sql', toolArguments: { query: sql } }
}

/** The text parts of a tool's answer, a part without text counting as empty. */
export function textOfResult(result: unknown): { text: string; isError: boolean } {
  // An answer that isn't a record gives empty text and no error, so it passes as a success.
  const { content, isError } = isRecord(result) ? result : {}
  const parts = Array.isArray(content) ? content : []
  const texts = parts.map((part) => (isRecord(part) && typeof part.text === 'string' ? part.text : ''))
  return { text: texts.join('\n'), isError: Boolean(isError) }
}

/**
 * Text such as "12" or "null" becomes a number or null; what isn't JSON, empty text included,
 * comes back unchanged.
 */
export function parseJsonOrText(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

export function parseMcpCallToolResult(result: unknown, tool: string): TavrelToolResult {
  const { text, isError } = textOfResult(result)
  if (isError) return { success: false, error: text || `MCP tool '${tool}' failed` }
  return { success: true, result: parseJsonOrText(text) }
}

export function mcpCallToolResultText(result: unknown): TavrelToolResult {
  const { text, isError } = textOfResult(result)
  return isError
    ? { success: false, error: text.slice(0, 500) || 'Execution failed' }
    : { success: true, result: text }
}
