/** A terminal's output as it can be read: without colour codes, and with only the last state of rewritten lines. */
export function readTerminalText(output: string): string {
  return (
    output
      .replace(/\x1b\][^\x07\x1b]*(\x07|\x1b\\)/g, '')
      .replace(/\x1b\[[0-9;?]*[ -/]*[@-~]/g, '')
      .replace(/\r+\n/g, '\n')
      // From the line's start only: else a long line is searched again from each of its signs.
      .replace(/^[^\n]*\r(?=[^\n])/gm, '')
  )
}
