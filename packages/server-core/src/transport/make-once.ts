import { isRecord } from '@lumet/core/is-record'
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'

/** Longer than a client goes on with the id of a call that got no answer. */
const KEPT_MS = 10 * 60_000

/**
 * For handlers that make something new. A client that heard no answer, as after a cut line, asks under the same id again
 * when its user does: it gets the first answer, and not a second copy. `isStillNew` says whether that is still what the
 * user means: who has deleted or used the first one meanwhile wants another.
 */
export function makeOnce<Args extends unknown[], Result>(
  handler: (ctx: RequestContext, ...args: Args) => Result | Promise<Result>,
  isStillNew: (result: Result, ...args: Args) => boolean | Promise<boolean> = () => true,
): (ctx: RequestContext, ...args: Args) => Promise<Result> {
  const answers = new Map<string, Result | Promise<Result>>()
  return async (ctx, ...args) => {
    const { requestId } = ctx
    if (requestId === undefined) return await handler(ctx, ...args)
    if (answers.has(requestId)) {
      const result = await answers.get(requestId)!
      if (await isStillNew(result, ...args)) return result
    }
    const answer = handler(ctx, ...args)
    answers.set(requestId, answer)
    const forget = (): void => void answers.delete(requestId)
    setTimeout(forget, KEPT_MS).unref()
    // What failed has made nothing.
    Promise.resolve(answer).then((result) => isRecord(result) && result.success === false && forget(), forget)
    return await answer
  }
}
