/** What the agent puts in front of a user's message, each followed by an empty line. */
const LEADING_BLOCKS = [
  /^\[Attached file: [^\n]*\]\n\[Stored at: [^\n]*\](?:\n\n|$)/,
  /^<(conversation_recovery|branch_seed_context|session_transfer_summary)>\n[^]*?\n<\/\1>(?:\n\n|$)/,
]

const HIDDEN_MARK = '<hidden_message/>\n'

/** Marks a prompt that the system sends on the user's behalf, so that a history rebuilt from the engine hides it. */
export function markHiddenPrompt(message: string): string {
  return HIDDEN_MARK + message
}

export interface RecordedPrompt {
  /** What the user wrote: the end of the recorded text. */
  text: string
  isHidden: boolean
}

/** Takes what the system added from a prompt as the engine recorded it. */
export function readRecordedPrompt(recorded: string): RecordedPrompt {
  let text = recorded
  for (let block: RegExpExecArray | null | undefined; ; text = text.slice(block[0].length)) {
    block = LEADING_BLOCKS.map((pattern) => pattern.exec(text)).find(Boolean)
    if (!block) break
  }
  if (text.startsWith(HIDDEN_MARK)) return { text: text.slice(HIDDEN_MARK.length), isHidden: true }
  // A message of attachments alone would have no text left, and go missing.
  return { text: text || recorded, isHidden: false }
}
