import type { Pane } from '../../../shell/shell-types'

interface Answer<Result> {
  result: { value: Result; objectId?: string }
  exceptionDetails?: { text: string; exception?: { description?: string; value?: unknown } }
}

/**
 * Runs a script in the page, as if typed into its console. Gives what can be written as JSON. What is run for an agent or
 * the user lets the page do what it may after a click.
 */
export async function evaluate<Result>(
  pane: Pane,
  expression: string,
  { limitMs, isAct = true }: { limitMs?: number; isAct?: boolean } = {},
): Promise<Result> {
  const first = await pane.protocol<Answer<Result>>('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    userGesture: isAct,
    replMode: true,
    timeout: limitMs,
  })
  const { objectId } = first.result
  // A console does not wait for a promise that the script ends with.
  const { result, exceptionDetails } =
    first.exceptionDetails || !objectId
      ? first
      : await pane.protocol<Answer<Result>>('Runtime.callFunctionOn', {
          objectId,
          functionDeclaration: 'function () { return this }',
          awaitPromise: true,
          returnByValue: true,
        })
  if (objectId) {
    pane.protocol('Runtime.releaseObject', { objectId }).catch(() => {
      // Another page has come.
    })
  }
  if (exceptionDetails) {
    const { exception, text } = exceptionDetails
    throw new Error(
      exception?.description ?? (exception?.value === undefined ? text : JSON.stringify(exception.value)),
    )
  }
  return result.value
}
