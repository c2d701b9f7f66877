import { isRecord } from '@lumet/core/is-record'

/**
 * Puts a text that is wholly JSON into a code block: always with `forceJsonFence`, else only the report of the
 * engine's own check of its installation.
 */
export function normalizeOrvanAssistantText(
  text: string,
  options: { forceJsonFence?: boolean } = {},
): string {
  if (!/^\s*[[{]/.test(text)) return text
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return text
  }
  return options.forceJsonFence || isDiagnosticsReport(value) ? jsonBlock(value) : text
}

function isDiagnosticsReport(value: unknown): boolean {
  return isRecord(value) && Array.isArray(value.checks) && isRecord(value.summary)
}

export function jsonBlock(value: unknown): string {
  return `\`\`\`json\n${JSON.stringify(value, null, 2)}\n\`\`\``
}
