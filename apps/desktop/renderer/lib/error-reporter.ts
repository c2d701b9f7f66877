import type { PageError } from '../../transport/page-error'

/** Notes of libraries to developers, which are no errors of the app. */
const IGNORED_CONSOLE_PATTERNS = [
  'Received `true` for a non-boolean attribute',
  'Received `false` for a non-boolean attribute',
  'theme name already registered',
]

/** After the name of something secret, up to the end of its value. */
const SECRET =
  /((?:token|key|secret|password|credential|auth)[\w-]*["']?\s*[:=]\s*)("[^"]*"|'[^']*'|(?:(?:Bearer|Basic|Token)\s+)?[^\s,;&}]+)/gi

/** Wherever it stands. */
const BEARER = /\b(Bearer\s+)[\w.~+/=-]{8,}/gi

/** What a console error tells others: nothing for a mere note, and never a secret. */
export function describeConsoleError(values: readonly unknown[]): PageError | undefined {
  const error = values.find((value) => value instanceof Error)
  const message = values
    .map((value) => (value instanceof Error ? value.message : typeof value === 'string' ? value : ''))
    .filter(Boolean)
    .join(' ')
  if (!message || IGNORED_CONSOLE_PATTERNS.some((pattern) => message.includes(pattern))) return undefined
  const redact = (text: string) => text.replace(SECRET, '$1[REDACTED]').replace(BEARER, '$1[REDACTED]')
  return { message: redact(message), stack: error?.stack && redact(error.stack) }
}

/** The main process sends reports on, if the app was built with an address for them. */
export function reportConsoleErrors(): void {
  const { error: write } = console
  console.error = (...values: unknown[]) => {
    write(...values)
    const report = describeConsoleError(values)
    if (report) window.desktopApi?.reportPageError?.(report)
  }
}
