const CODES = { dim: 2, red: 31, green: 32, yellow: 33, magenta: 35, cyan: 36 }

export type ConsoleColor = keyof typeof CODES

export function colorize(color: ConsoleColor, text: string): string {
  return `\x1b[${CODES[color]}m${text}\x1b[0m`
}

/** Whether lines to this stream are coloured: `NO_COLOR` and `FORCE_COLOR` decide before the terminal test. */
export function shouldColor(stream: { isTTY?: boolean } | undefined): boolean {
  const { NO_COLOR, FORCE_COLOR } = process.env
  if (NO_COLOR) return false
  if (FORCE_COLOR && FORCE_COLOR !== '0') return true
  return stream?.isTTY === true
}
