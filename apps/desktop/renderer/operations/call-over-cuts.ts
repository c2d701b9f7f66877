import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import type { DesktopApi } from '../../transport/desktop-api'

/** A line that is away for longer gives back what was to go over it. */
const PATIENCE_MS = 60_000

type Connection = Pick<DesktopApi, 'getTransportConnectionState' | 'onTransportConnectionStateChanged'>

/** Makes a call again once a line that was cut is back. Only for calls that the server takes once, however often it gets them. */
export async function callOverCuts<Result>(api: Connection, call: () => Promise<Result>): Promise<Result> {
  const end = Date.now() + PATIENCE_MS
  for (;;) {
    try {
      return await call()
    } catch (error) {
      if (!isConnectionLoss(error) || !(await isBackBefore(api, end))) throw error
    }
  }
}

function isBackBefore(api: Connection, end: number): Promise<boolean> {
  return new Promise((resolve) => {
    const finish = (isBack: boolean) => {
      clearTimeout(timer)
      stop()
      resolve(isBack)
    }
    const timer = setTimeout(() => finish(false), end - Date.now())
    const stop = api.onTransportConnectionStateChanged(({ status }) => {
      if (status === 'connected') finish(true)
    })
    api.getTransportConnectionState().then(
      ({ status }) => status === 'connected' && finish(true),
      () => {},
    )
  })
}
