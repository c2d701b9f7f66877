import { isRecord } from '@lumet/core/is-record'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { getChannelsFolder } from '../files/channel-files'
import { writePrivateFile } from '../files/private-files'

/** The bot that this machine speaks for. */
export interface WeixinAccount {
  token: string
  /** Where the bot's API is served; it goes before the address in the settings. */
  baseUrl?: string
}

export function getStateDir(): string {
  const folder = process.env.WEIXIN_STATE_DIR || join(getChannelsFolder(), 'weixin')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return folder
}

const accountFile = () => join(getStateDir(), 'account.json')
const cursorFile = () => join(getStateDir(), 'cursor.txt')

export function loadAccount(): WeixinAccount | undefined {
  try {
    const account = readJsonFileSync(accountFile())
    if (!isRecord(account) || typeof account.token !== 'string' || account.token === '') return undefined
    const { token, baseUrl } = account
    return { token, ...(typeof baseUrl === 'string' && baseUrl !== '' && { baseUrl }) }
  } catch {
    return undefined
  }
}

export function saveAccount(account: WeixinAccount): void {
  writePrivateFile(accountFile(), JSON.stringify(account, null, 2))
}

/** Up to where the bot's messages were fetched; empty at first. */
export function loadCursor(): string {
  return existsSync(cursorFile()) ? readFileSync(cursorFile(), 'utf8').trim() : ''
}

export function saveCursor(cursor: string): void {
  writePrivateFile(cursorFile(), cursor)
}
