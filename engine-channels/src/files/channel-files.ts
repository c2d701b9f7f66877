import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { join } from 'node:path'

/** Where the channels keep their state. */
export function getChannelsFolder(): string {
  return join(getOrvanConfigDir(), 'channels')
}

/** A channel's own file there. Its name may hold what no file name can. */
export function getChannelFile(channelName: string, ending: string): string {
  return join(getChannelsFolder(), `${encodeURIComponent(channelName)}${ending}`)
}
