/*
 * Finds, reads and writes the file that holds a QQ channel's app id and secret. The path comes
 * from one function and goes to the loader or the saver, and the loader gives either a whole pair
 * or undefined.
 */
import { isRecord } from '@lumet/core/is-record'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { join } from 'node:path'
import { takeOverOnce } from '@lumet/shared/utils/safe-name'
import { getChannelFile, getChannelsFolder } from '../files/channel-files'
import { writePrivateFile } from '../files/private-files'

export interface QQCredentials {
  appId: string
  appSecret: string
}

/** One of the channel's own files. */
export function getQQFile(channelName: string, ending: string): string {
  // The name 'my.bot' becomes 'my_bot' in the older path, and so does 'my_bot' itself, which is
  // how two channels could meet in one file.
  const path = getChannelFile(channelName, ending)
  // Names in other scripts once had one file together.
  takeOverOnce(join(getChannelsFolder(), `${channelName.replace(/[^A-Za-z0-9_-]/g, '_')}${ending}`), path)
  return path
}

export function getCredsFilePath(channelName: string): string {
  return getQQFile(channelName, '-credentials.json')
}

export function loadCredentials(credsFile: string): QQCredentials | undefined {
  try {
    const value = readJsonFileSync(credsFile)
    if (!isRecord(value)) return undefined
    const { appId, appSecret } = value
    // Empty strings fail too: an appId of 'a' with an appSecret of '' gives undefined.
    const isWhole = typeof appId === 'string' && typeof appSecret === 'string' && appId && appSecret
    return isWhole ? { appId, appSecret } : undefined
  } catch {
    return undefined
  }
}

export function saveCredentials(credsFile: string, { appId, appSecret }: QQCredentials): void {
  writePrivateFile(credsFile, JSON.stringify({ appId, appSecret }))
}
