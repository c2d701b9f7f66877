/** What a test found out about the way to a source. */
export interface ConnectionOutcome {
  lines: string[]
  /** "untested": the source was reached, but nothing shows that it works. */
  status: 'connected' | 'failed' | 'untested'
  /** Why it failed, in few words. */
  error?: string
}

export const connected = (...lines: string[]): ConnectionOutcome => ({ lines, status: 'connected' })

export const unconfirmed = (...lines: string[]): ConnectionOutcome => ({ lines, status: 'untested' })

export const failed = (error: string, ...lines: string[]): ConnectionOutcome => ({
  lines: lines.length > 0 ? lines : [`✗ ${error}`],
  status: 'failed',
  error,
})
