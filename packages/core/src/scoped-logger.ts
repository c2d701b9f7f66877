import { colorize, shouldColor, type ConsoleColor } from './console-colors'
import { isDebugEnabled, isTerminalQuiet } from './debug-switch'
import { formatLogValue, showControls } from './log-values'

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'
export type Logger = Record<LogLevel, (message: string, ...values: unknown[]) => void>

export const LEVEL_COLORS: Record<LogLevel, ConsoleColor> = {
  debug: 'magenta',
  info: 'green',
  warn: 'yellow',
  error: 'red',
}

let writeToMainLog: ((line: string) => void) | undefined

/** The main process also keeps its diagnostic lines in the main log, which it hands over here. */
export function connectMainLog(write: (line: string) => void): () => void {
  writeToMainLog = write
  return () => {
    if (writeToMainLog === write) writeToMainLog = undefined
  }
}

/** A logger that is silent, errors included, until the debug switch is on. */
export function createLogger(scope: string): Logger {
  const at =
    (level: LogLevel) =>
    (message: string, ...values: unknown[]) =>
      writeLine(message, values, level, scope)
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error') }
}

export function debug(message: string, ...values: unknown[]): void {
  writeLine(message, values)
}

function writeLine(given: string, values: unknown[], level?: LogLevel, scope?: string): void {
  if (!isDebugEnabled()) return
  const message = showControls(given)
  const time = new Date().toISOString()
  const rest = values.map((value) => ` ${formatLogValue(value)}`).join('')
  const format = (paint: (color: ConsoleColor, text: string) => string): string => {
    const tag = scope ? `${paint('cyan', `[${scope}]`)} ` : ''
    const text = level
      ? `${paint(LEVEL_COLORS[level], level.toUpperCase().padEnd(5))} ${message}`
      : paint('magenta', message)
    return `${paint('dim', time)} ${tag}${text}${rest}`
  }
  const plain = format((_color, text) => text)

  if (isPage()) return console.log(plain.trim())
  writeToMainLog?.(plain.trim())
  if (isTerminalQuiet()) return
  const line = shouldColor(process.stderr) ? format(colorize) : plain
  process.stderr.write(`${line}\n`)
}

function isPage(): boolean {
  return typeof process === 'undefined' || !process.versions?.node
}
