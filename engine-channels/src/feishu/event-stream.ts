import { LoggerLevel, WSClient, type EventDispatcher, type Logger } from '@larksuiteoapi/node-sdk'
import type { FeishuApp } from './open-api'
import { PUBLIC_API } from './open-api'

const CONNECT_TIMEOUT_MS = 30_000
const HANDSHAKE_TIMEOUT_MS = 10_000
/** The library gives up after some tries. */
const START_AGAIN_MS = 60_000

/** Takes the platform's events over a socket that the library keeps open. Gives the way to close it. */
export async function openEventStream(
  app: FeishuApp,
  eventDispatcher: EventDispatcher,
  logger: Logger,
): Promise<() => void> {
  let restart: NodeJS.Timeout | undefined
  let timer: NodeJS.Timeout | undefined
  let client: WSClient | undefined
  const close = () => {
    clearTimeout(restart)
    clearTimeout(timer)
    client?.close({ force: true })
  }
  try {
    await new Promise<void>((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('Feishu did not answer in time.')), CONNECT_TIMEOUT_MS)
      let isReady = false
      const opened = new WSClient({
        appId: app.clientId,
        appSecret: app.clientSecret,
        domain: app.apiRoot?.replace(/\/+$/, '') || PUBLIC_API,
        logger,
        loggerLevel: LoggerLevel.warn,
        handshakeTimeoutMs: HANDSHAKE_TIMEOUT_MS,
        onReady: () => {
          isReady = true
          resolve()
        },
        onError: (error) => {
          reject(error)
          if (isReady) restart = setTimeout(() => void opened.start({ eventDispatcher }), START_AGAIN_MS)
        },
      })
      client = opened
      opened.start({ eventDispatcher }).then(() => {
        // It doesn't even try with an id that is none.
        if (opened.getConnectionStatus().state === 'idle') reject(new Error('The App ID is not valid.'))
      }, reject)
    })
  } catch (error) {
    close()
    throw error
  }
  clearTimeout(timer)
  return close
}
