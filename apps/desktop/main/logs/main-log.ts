/*
 * Sets up electron-log once, when the module is loaded, and hands out loggers with a scope.
 * Entries go to the file through formatLogRecord and, in debug mode with a terminal that isn't
 * kept quiet, to the console through formatConsoleLine. Lines from connectMainLog come in under
 * the diagnostics scope, and a hook keeps those off the console.
 */
import { colorize, shouldColor, type ConsoleColor } from '@lumet/core/console-colors'
import { isTerminalQuiet } from '@lumet/core/debug-switch'
import { formatLogValue, toLogJson } from '@lumet/core/log-values'
import { connectMainLog } from '@lumet/core/scoped-logger'
import { BRAND } from '@lumet/shared/config/branding'
import log, { type LogMessage } from 'electron-log'
import { isDebugMode } from './debug-mode'

const LEVEL_COLORS: Record<string, ConsoleColor> = {
  error: 'red',
  warn: 'yellow',
  debug: 'magenta',
  info: 'green',
}

/** The main process's log: always a file of JSON lines, and in debug mode the console too. */
export const mainLogger = log

log.transports.file.setAppName(BRAND.productName)
log.transports.file.level = 'silly'
// Names of sessions say what was asked, and other users may look into a home folder.
log.transports.file.writeOptions = { flag: 'a', mode: 0o600, encoding: 'utf8' }
// 5 MiB, that is 5,242,880 bytes; beyond that electron-log archives the file and starts a new one.
log.transports.file.maxSize = 5 * 1024 * 1024
log.transports.file.transforms = [({ message }) => [formatLogRecord(message)]]

const isColored = shouldColor({ isTTY: process.stdout.isTTY || process.stderr.isTTY })
log.transports.console.level = isDebugMode && !isTerminalQuiet() ? 'debug' : false
log.transports.console.transforms = [({ message }) => [formatConsoleLine(message, isColored)]]

// These lines stand on standard error already.
const diagnostics = log.scope('diagnostics')
connectMainLog((line) => diagnostics.info(line))
// Returning false drops an entry only for the transport being asked, so diagnostics still reach
// the file.
log.hooks.push((message, _transport, name) =>
  name === 'console' && message.scope === 'diagnostics' ? false : message,
)

export const mainLog = log.scope('main')
export const sessionLog = log.scope('session')
export const windowLog = log.scope('window')
export const searchLog = log.scope('search')

export function getLogFilePath(): string | undefined {
  return log.transports.file.getFile()?.path
}

function formatLogRecord({ date, level, scope, data }: LogMessage): string {
  // An empty scope becomes undefined, so that the record has no scope key at all.
  return toLogJson({ timestamp: date.toISOString(), level, scope: scope || undefined, message: data })
}

export function formatConsoleLine({ date, level, scope, data }: LogMessage, isColored: boolean): string {
  // Empty text stays unpainted, or a missing scope would leave bare escape codes in the line.
  const paint = (color: ConsoleColor, text: string) => (isColored && text ? colorize(color, text) : text)
  return [
    paint('dim', date.toISOString()),
    paint(LEVEL_COLORS[level] ?? 'cyan', level.toUpperCase().padEnd(5)),
    paint('cyan', scope ? `[${scope}]` : ''),
    ...data.map(formatLogValue),
  ].join(' ')
}
