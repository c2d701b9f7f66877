/*
 * Writes each messaging event as one line of JSON to a file of its own. A logger carries context
 * fields, and its children add to them; every level ends in the same function, which merges
 * context and meta into a record, appends it and passes warnings and errors on to the main log.
 * Failures to write are reported there too and do not reach the caller.
 */
import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { toLogJson } from '@lumet/core/log-values'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { setFullLogAside } from '@lumet/shared/utils/full-log'
import { isDebugMode } from './debug-mode'
import { mainLog } from './main-log'

export const MESSAGING_LOG_MAX_BYTES = 5 * 1024 * 1024
const MAX_DEPTH = 4

type Level = 'info' | 'warn' | 'error'
type Fields = Record<string, unknown>

/** Messaging has a log of its own, so that its problems can be read apart from everything else. */
class StructuredMessagingGatewayLogger {
  constructor(private readonly context: Fields = {}) {}

  child(context: Fields): StructuredMessagingGatewayLogger {
    // The new fields win over inherited ones of the same name, as when a child replaces the
    // component 'root' with 'telegram'. The parent keeps its own context.
    return new StructuredMessagingGatewayLogger({ ...this.context, ...context })
  }

  info(message: string, meta?: unknown): void {
    writeRecord('info', this.context, message, meta)
  }

  warn(message: string, meta?: unknown): void {
    writeRecord('warn', this.context, message, meta)
  }

  error(message: string, meta?: unknown): void {
    writeRecord('error', this.context, message, meta)
  }
}

export const messagingGatewayLog = new StructuredMessagingGatewayLogger({ component: 'root' })

export function getMessagingGatewayLogFilePath(): string {
  return join(getHomeConfigDir(), 'logs', 'messaging-gateway.log')
}

function writeRecord(level: Level, context: Fields, message: string, meta: unknown): void {
  const record: Fields = {
    timestamp: new Date().toISOString(),
    level,
    scope: 'messaging-gateway',
    ...context,
    ...toFields(meta),
    // Last, since an error as the meta value has a message too.
    message,
  }
  try {
    appendLine(`${toLogJson(record)}\n`)
  } catch (error) {
    mainLog.warn('[messaging-gateway] failed to write dedicated log entry', {
      error: normalizeLogValue(error),
      attemptedEntry: record,
    })
  }
  // Stands outside the try, so a warning reaches the main log even when the file could not be
  // written.
  if (level !== 'info' || isDebugMode) mainLog[level]('[messaging-gateway]', message, record)
}

function appendLine(line: string): void {
  const path = getMessagingGatewayLogFilePath()
  mkdirSync(dirname(path), { recursive: true })
  try {
    // The limit is in bytes, and a line with other than ASCII characters has more bytes than
    // characters.
    setFullLogAside(path, Buffer.byteLength(line), MESSAGING_LOG_MAX_BYTES)
  } catch (error) {
    // A failed rotation costs no line: the append below still runs, and the file may grow past its
    // limit.
    mainLog.warn('[messaging-gateway] failed to rotate dedicated log file', normalizeLogValue(error))
  }
  appendFileSync(path, line)
}

function toFields(meta: unknown): Fields {
  // Drops 0, false and the empty string as well as null and undefined.
  if (!meta) return {}
  const value = normalizeLogValue(meta)
  return typeof value === 'object' && !Array.isArray(value) ? (value as Fields) : { meta: value }
}

function normalizeLogValue(value: unknown, depth = 0): unknown {
  // Also ends the walk through an object that contains itself.
  if (depth > MAX_DEPTH) return '[truncated]'
  // The message and stack of an error are not enumerable, so the general copy below would miss
  // them. Other properties, such as a request, are left out.
  if (value instanceof Error) {
    const { name, message, code, cause, stack } = value as NodeJS.ErrnoException
    return {
      name,
      message,
      ...(code !== undefined && { code }),
      ...(cause !== undefined && { cause: normalizeLogValue(cause, depth + 1) }),
      ...(stack && { stack }),
    }
  }
  if (Array.isArray(value)) return value.map((item) => normalizeLogValue(item, depth + 1))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, normalizeLogValue(item, depth + 1)]),
  )
}
