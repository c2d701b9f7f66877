/** A slash, a name, perhaps the bot that is meant, and all the rest. */
const PARSE_COMMAND_RE = /^\/([A-Za-z0-9_:-]+)(?:@\S+)?\s*([\s\S]*)$/

export function parseCommand(text: string): { name: string; args: string } | undefined {
  const match = PARSE_COMMAND_RE.exec(text.trimStart())
  return match ? { name: match[1]!, args: match[2]! } : undefined
}
