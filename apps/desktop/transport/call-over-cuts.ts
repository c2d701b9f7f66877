import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import type { DesktopApi } from './desktop-api'

/**
 * A line that is away for longer gives back what was to go over it. After the first half minute of a cut, the next
 * attempt to connect comes half a minute later: what waits must outlast several.
 */
const PATIENCE_MS = 120_000

type Connection = Pick<DesktopApi, 'onTransportConnectionStateChanged'>

/** Makes a call again once a line that was cut is back. Only for calls that the server takes once, however often it gets them. */
export async function callOverCuts<Result>(line: Connection, call: () => Promise<Result>): Promise<Result> {
  let end: number | undefined
  for (;;) {
    try {
      return await call()
    } catch (error) {
      // A file may have been on its way for minutes before.
      end ??= Date.now() + PATIENCE_MS
      if (!isConnectionLoss(error) || Date.now() >= end || !(await isBackBefore(line, end))) throw error
    }
  }
}

function isBackBefore(line: Connection, end: number): Promise<boolean> {
  return new Promise((resolve) => {
    const finish = (isBack: boolean) => {
      clearTimeout(timer)
      // A line that is back already says so at once, before there is anything to stop.
      queueMicrotask(() => stop())
      resolve(isBack)
    }
    const timer = setTimeout(() => finish(false), end - Date.now())
    const stop = line.onTransportConnectionStateChanged(({ status }) => {
      if (status === 'connected') finish(true)
    })
  })
}
