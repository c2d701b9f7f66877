import { isRecord } from '@lumet/core/is-record'
import { setTimeout as sleep } from 'node:timers/promises'
import { toString as drawQrCode } from 'qrcode'
import type { QQCredentials } from './credentials'
import { FETCH_TIMEOUT } from './open-api'

const POLL_MS = 2000

/**
 * Has the user bind a bot by scanning a code with the QQ mobile app. The binding service gives out tasks (`taskId`,
 * and `url`, which the code shows), and tells of each whether it is "waiting", "expired" or "bound", then with `bots`.
 */
export async function qrCodeLogin(bindingRoot: string | undefined): Promise<QQCredentials> {
  if (!bindingRoot)
    throw new Error('QQ needs appID and appSecret, or bindingRoot, the service that binds a bot by QR code')
  const root = bindingRoot.replace(/\/+$/, '')
  let task = await openTask(root)
  for (;;) {
    const { status, bots } = await ask(`${root}/tasks/${encodeURIComponent(task)}`)
    if (status === 'bound') return readBot(bots)
    if (status === 'expired') {
      console.log('The QR code has expired. Here is a new one.')
      task = await openTask(root)
    }
    await sleep(POLL_MS)
  }
}

async function openTask(root: string): Promise<string> {
  const { taskId, url } = await ask(`${root}/tasks`, 'POST')
  if (typeof taskId !== 'string' || typeof url !== 'string')
    throw new Error('QR login failed: the binding service gave no task')
  console.log(await drawQrCode(url, { type: 'terminal', small: true }))
  console.log('Scan this code with the QQ mobile app to bind the bot.')
  return taskId
}

function readBot(bots: unknown): QQCredentials {
  const bot: unknown = Array.isArray(bots) ? bots[0] : undefined
  const { appId, appSecret } = isRecord(bot) ? bot : {}
  if (typeof appId !== 'string' || typeof appSecret !== 'string' || !appId || !appSecret)
    throw new Error('QR login failed: no credentials returned')
  return { appId, appSecret }
}

async function ask(url: string, method = 'GET'): Promise<Record<string, unknown>> {
  const response = await fetch(url, { method, signal: AbortSignal.timeout(FETCH_TIMEOUT) })
  if (!response.ok) throw new Error(`QR login failed: HTTP ${response.status}`)
  const answer: unknown = await response.json()
  return isRecord(answer) ? answer : {}
}
