const MARKDOWN_SIGNS = [
  /^#{1,6} \S/m,
  /^\s*[-*] \S.*\n\s*[-*] \S/m,
  /^\s*\d+\. \S.*\n\s*\d+\. \S/m,
  /^```/m,
  /\*\*[^*\n]+\*\*/,
  /\[[^\]\n]+\]\([^)\s]+\)/,
  /^\|.+\|\s*\n\|[\s:|-]+\|/m,
  /^> \S/m,
]

/** The language that a text of unknown origin is in: a guess that asks for clear signs. */
export function detectLanguage(text: string): string {
  const trimmed = text.trim()
  if (/^[[{]/.test(trimmed)) {
    try {
      JSON.parse(trimmed)
      return 'json'
    } catch {
      // Something else may still begin so.
    }
  }
  if (/^(<!doctype html|<html[\s>])/i.test(trimmed)) return 'html'
  if (/^<\?xml/.test(trimmed)) return 'xml'
  if (/^#!.*\b(ba|z)?sh\b/.test(trimmed)) return 'shell'
  if (/^#!.*\bpython/.test(trimmed)) return 'python'
  if (
    /^(select|with|insert|update|delete|create|alter)\b[\s\S]*\b(from|into|set|table|as|view)\b[\s\S]*;?$/i.test(
      trimmed,
    ) &&
    !/[.!?]$/.test(trimmed)
  )
    return 'sql'
  const signs = MARKDOWN_SIGNS.filter((sign) => sign.test(trimmed)).length
  return signs >= 2 || /^# \S/.test(trimmed) ? 'markdown' : 'text'
}
