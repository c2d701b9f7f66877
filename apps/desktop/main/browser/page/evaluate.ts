import type { Pane } from '../../../shell/shell-types'

/** Runs a script in the page, as if typed into its console. Gives what can be written as JSON. */
export async function evaluate<Result>(pane: Pane, expression: string, limitMs?: number): Promise<Result> {
  const { result, exceptionDetails } = await pane.protocol<{
    result: { value: Result }
    exceptionDetails?: { text: string; exception?: { description?: string; value?: unknown } }
  }>('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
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
