type Fields = Record<string, unknown>

/** Each line has a message and, in `meta`, an `event` by which it can be found. */
export interface MessagingLogger {
  /** Adds the context to every line. */
  child(context: Fields): MessagingLogger
  info(message: string, meta?: unknown): void
  warn(message: string, meta?: unknown): void
  error(message: string, meta?: unknown): void
}

/** For a host that gives no log. */
export function createConsoleLogger(tag: string, context?: Fields): MessagingLogger {
  const write =
    (level: 'info' | 'warn' | 'error') =>
    (message: string, meta: unknown = ''): void =>
      console[level](`[${tag}]`, ...(context ? [context] : []), message, meta)
  return {
    child: (more) => createConsoleLogger(tag, { ...context, ...more }),
    info: write('info'),
    warn: write('warn'),
    error: write('error'),
  }
}

export const SILENT_LOGGER: MessagingLogger = {
  child: () => SILENT_LOGGER,
  info() {},
  warn() {},
  error() {},
}
