import { isRecord } from '@lumet/core/is-record'
import { cutText } from '@lumet/core/cut-text'
import { redactSecrets } from '@lumet/core/redact-secrets'
import type { Breadcrumb, PageError } from '../../../transport/page-error'

/** Notes of libraries to developers, which are no errors of the app. */
const IGNORED_CONSOLE_PATTERNS = [
  'Received `true` for a non-boolean attribute',
  'Received `false` for a non-boolean attribute',
  'theme name already registered',
]

/** What a console error tells others: nothing for a mere note, and never a secret. */
export function describeConsoleError(values: readonly unknown[]): PageError | undefined {
  const error = values.find((value) => value instanceof Error)
  const message = joinTexts(values)
  if (!message || IGNORED_CONSOLE_PATTERNS.some((pattern) => message.includes(pattern))) return undefined
  return { message: redactSecrets(message), stack: error?.stack && redactSecrets(error.stack) }
}

const joinTexts = (values: readonly unknown[]) =>
  values
    .map((value) => (value instanceof Error ? value.message : typeof value === 'string' ? value : ''))
    .filter(Boolean)
    .join(' ')

const SECRET_NAME = /token|key|secret|password|credential|auth/i
const MAX_BREADCRUMBS = 30
const MAX_BREADCRUMB_LENGTH = 300

/** A line of the console as a note of what led to an error: short, and without secrets. */
export function toBreadcrumb(level: Breadcrumb['level'], values: readonly unknown[]): Breadcrumb {
  const shorten = (text: string) => cutText(redactSecrets(text), MAX_BREADCRUMB_LENGTH)
  const fields = values.flatMap((value) =>
    isRecord(value) && !(value instanceof Error) ? Object.entries(value) : [],
  )
  const data = fields.flatMap(([name, value]): [string, string | number | boolean][] => {
    if (SECRET_NAME.test(name)) return [[name, '[REDACTED]']]
    if (typeof value === 'string') return [[name, shorten(value)]]
    return typeof value === 'number' || typeof value === 'boolean' ? [[name, value]] : []
  })
  return {
    timestamp: Date.now(),
    level,
    message: shorten(joinTexts(values)),
    ...(data.length > 0 && { data: Object.fromEntries(data) }),
  }
}

/** The main process sends reports on, if the app was built with an address for them. */
export function reportConsoleErrors(): void {
  const breadcrumbs: Breadcrumb[] = []
  for (const level of ['info', 'warn', 'error'] as const) {
    const write = console[level].bind(console)
    console[level] = (...values: unknown[]) => {
      write(...values)
      const report = level === 'error' && describeConsoleError(values)
      if (report) window.desktopApi?.reportPageError?.({ ...report, breadcrumbs: [...breadcrumbs] })
      breadcrumbs.push(toBreadcrumb(level, values))
      if (breadcrumbs.length > MAX_BREADCRUMBS) breadcrumbs.shift()
    }
  }
}
