import type { Pane } from '../../../shell/shell-types'

/**
 * Runs a script in the page, as if typed into its console. Gives what can be written as JSON. What is run for an agent or
 * the user lets the page do what it may after a click.
 */
export async function evaluate<Result>(
  pane: Pane,
  expression: string,
  { limitMs, isAct = true }: { limitMs?: number; isAct?: boolean } = {},
): Promise<Result> {
  const { result, exceptionDetails } = await pane.protocol<{
    result: { value: Result }
    exceptionDetails?: { text: string; exception?: { description?: string; value?: unknown } }
  }>('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: isAct,
    replMode: true,
    timeout: limitMs,
  })
  if (exceptionDetails) {
    const { exception, text } = exceptionDetails
    throw new Error(
      exception?.description ?? (exception?.value === undefined ? text : JSON.stringify(exception.value)),
    )
  }
  return result.value
}
