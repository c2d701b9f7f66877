import { formatLogValue } from '@lumet/core/log-values'

/** Errors and names of others are also written by `console`, and a terminal would obey what they hold. */
export function protectTerminal(target: Pick<Console, 'log' | 'info' | 'warn' | 'error'> = console): void {
  for (const name of ['log', 'info', 'warn', 'error'] as const) {
    const write = target[name].bind(target)
    target[name] = (...values: unknown[]) =>
      write(
        ...values.map((value) =>
          typeof value === 'string' || value instanceof Error ? formatLogValue(value) : value,
        ),
      )
  }
}
