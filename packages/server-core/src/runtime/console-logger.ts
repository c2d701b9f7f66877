/*
 * Makes loggers that write formatted lines to the process's output streams. toLogger turns one
 * function of level and values into the four methods of a PlatformLogger, and each logger here
 * supplies its own such function. Info goes to stdout, the other levels to stderr.
 */
import { colorize, shouldColor } from '@lumet/core/console-colors'
import { isTerminalQuiet } from '@lumet/core/debug-switch'
import { formatLogValue } from '@lumet/core/log-values'
import { LEVEL_COLORS, type LogLevel } from '@lumet/core/scoped-logger'
import type { PlatformLogger } from './platform-services'

/** What a module logs through until its host has handed over the platform services. */
export const CONSOLE_LOGGER: PlatformLogger = toLogger((level, values) => {
  const stream = streamOf(level)
  // Asked of the stream in use, since one may be a terminal while the other is redirected.
  const isColored = shouldColor(stream)
  const texts = values.map((value) =>
    isColored && typeof value === 'string'
      ? colorize(LEVEL_COLORS[level], formatLogValue(value))
      : formatLogValue(value),
  )
  stream.write(`${texts.join(' ')}\n`)
})

/** The log of a host without windows: lines with time and level. */
export function createConsoleLogger(): PlatformLogger {
  return toLogger((level, values) => {
    // Errors get through in any case. A quiet terminal holds back the other levels, and debug
    // lines need a debug run besides.
    if (level !== 'error' && (isTerminalQuiet() || (level === 'debug' && !isDebugRun()))) return
    const stream = streamOf(level)
    const time = new Date().toISOString()
    // Padded to the length of ERROR and DEBUG, so that messages after INFO and WARN start in the
    // same column.
    const label = level.toUpperCase().padEnd(5)
    const start = shouldColor(stream)
      ? `${colorize('dim', time)} ${colorize(LEVEL_COLORS[level], label)}`
      : `${time} ${label}`
    stream.write(`${[start, ...values.map(formatLogValue)].join(' ')}\n`)
  })
}

export function createScopedLogger(base: PlatformLogger, scope: string): PlatformLogger {
  // The scope is just a first value, so the base still decides what is shown. Scopes nest: b made
  // on top of a logs "[a] [b] ...".
  return toLogger((level, values) => base[level](`[${scope}]`, ...values))
}

/** A packaged server is quiet unless it is told to debug. */
export function isDebugRun(): boolean {
  // Only the exact text 'true' counts. With neither variable set this is a debug run; a packaged
  // server needs LUMET_DEBUG as well.
  return process.env.LUMET_DEBUG === 'true' || process.env.LUMET_IS_PACKAGED !== 'true'
}

function streamOf(level: LogLevel): NodeJS.WriteStream {
  return level === 'info' ? process.stdout : process.stderr
}

function toLogger(write: (level: LogLevel, values: unknown[]) => void): PlatformLogger {
  const at =
    (level: LogLevel) =>
    (...values: unknown[]) =>
      write(level, values)
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error') }
}
