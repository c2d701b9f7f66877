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

const INTERRUPTION_REMINDER =
  '\n\n<system-reminder>The previous assistant response was interrupted by the user and may be incomplete. ' +
  'Do not repeat or continue the interrupted response unless asked. ' +
  'Focus on the new message above.</system-reminder>'

/** For the first message after a turn that the user stopped. */
export function addInterruptionReminder(message: string): string {
  return message + INTERRUPTION_REMINDER
}

export interface RecordedPrompt {
  /** What the user wrote. */
  text: string
  /** Where that begins in the recorded text. */
  start: number
  isHidden: boolean
}

/** Takes what the system added from a prompt as the engine recorded it. */
export function readRecordedPrompt(recorded: string): RecordedPrompt {
  const end = recorded.length - (recorded.endsWith(INTERRUPTION_REMINDER) ? INTERRUPTION_REMINDER.length : 0)
  let start = 0
  for (;;) {
    const rest = recorded.slice(start, end)
    const block = LEADING_BLOCKS.map((pattern) => pattern.exec(rest)).find(Boolean)
    if (!block) break
    start += block[0].length
  }
  const isHidden = recorded.startsWith(HIDDEN_MARK, start)
  if (isHidden) start += HIDDEN_MARK.length
  const text = recorded.slice(start, end)
  // A message of attachments alone would have no text left, and go missing.
  return text || isHidden ? { text, start, isHidden } : { text: recorded, start: 0, isHidden }
}
