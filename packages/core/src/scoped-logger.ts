import { colorize, shouldColor, type ConsoleColor } from './console-colors'
import { isDebugEnabled } from './debug-switch'
import { getProcessKind } from './process-kind'

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'
export type Logger = Record<LogLevel, (message: string, ...values: unknown[]) => void>

const LEVEL_COLORS: Record<LogLevel, ConsoleColor> = {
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

function writeLine(message: string, values: unknown[], level?: LogLevel, scope?: string): void {
  if (!isDebugEnabled()) return
  const time = new Date().toISOString()
  const rest = values.map((value) => ` ${formatValue(value)}`).join('')
  const format = (paint: (color: ConsoleColor, text: string) => string): string => {
    const tag = scope ? `${paint('cyan', `[${scope}]`)} ` : ''
    const text = level
      ? `${paint(LEVEL_COLORS[level], level.toUpperCase().padEnd(5))} ${message}`
      : paint('magenta', message)
    return `${paint('dim', time)} ${tag}${text}${rest}`
  }
  const plain = format((_color, text) => text)

  const kind = getProcessKind()
  if (kind === 'page') return console.log(plain.trim())
  if (kind === 'main') writeToMainLog?.(plain.trim())
  const line = shouldColor(process.stderr) ? format(colorize) : plain
  process.stderr.write(`${line}\n`)
}

function formatValue(value: unknown): string {
  if (value instanceof Error) return formatError(value)
  if (value === null || typeof value !== 'object') return String(value)
  try {
    return JSON.stringify(value, writable)
  } catch {
    return stringifyWithoutRepeats(value)
  }
}

/** An error's further fields stay out: those of a failed request often hold its headers, and with them a token. */
function formatError(error: Error, depth = 0): string {
  const text = error.stack ?? `${error.name}: ${error.message}`
  return error.cause instanceof Error && depth < 3
    ? `${text}\ncaused by ${formatError(error.cause, depth + 1)}`
    : text
}

function stringifyWithoutRepeats(value: unknown): string {
  const seen = new Set<unknown>()
  try {
    return JSON.stringify(value, (key, inner: unknown) => {
      if (typeof inner === 'object' && inner !== null) {
        if (seen.has(inner)) return '[Circular]'
        seen.add(inner)
      }
      return writable(key, inner)
    })
  } catch {
    // A diagnostic line must never break the work that it reports on.
    return String(value)
  }
}

/** What JSON would refuse or leave out. */
function writable(_key: string, value: unknown): unknown {
  if (typeof value === 'bigint') return String(value)
  return value instanceof Error ? formatError(value) : value
}
