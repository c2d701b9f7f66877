import { AcpBridge } from '@lumet/engine-channels/bridge/acp-bridge'
import type { ChannelBridge } from '@lumet/engine-channels/bridge/channel-bridge'
import { getChannelsFolder } from '@lumet/engine-channels/files/channel-files'
import { PairingStore } from '@lumet/engine-channels/gates/pairing-store'
import { asRecord, getSettingsPath, readSettings } from '../settings/settings-file'
import { startChannelHost } from './channel-host'
import { readChannels } from './channel-settings'
import { lockHost } from './host-lock'
import { hideSecretsInLog } from './log-without-secrets'

/** Runs one of the commands about chat channels; false when there is no such command. */
export async function runChannelCommand(command: 'channel' | 'serve', args: string[]): Promise<boolean> {
  const words = command === 'serve' ? [command, ...args] : args
  if (words.join(' ') === 'start') {
    await runChannels(() => new AcpBridge({ cliEntryPath: process.argv[1]!, cwd: getChannelsFolder() }))
    return true
  }
  const [first, second, name, code, ...others] = words
  if (first === 'pairing' && second === 'approve' && name && code && others.length === 0) {
    approvePairing(name, code)
    return true
  }
  return false
}

function approvePairing(channelName: string, code: string) {
  if (!Object.hasOwn(asRecord(readSettings('user', '').channels), channelName))
    throw new Error(`There is no channel ${channelName} in ${getSettingsPath('user', '')}.`)
  const approved = new PairingStore(channelName).approve(code)
  if (!approved) throw new Error(`No one waits with the code ${code}. Codes are valid for an hour.`)
  console.log(`${approved.senderName} (${approved.senderId}) may now talk to ${channelName}.`)
}

/** Until somebody ends the process. */
async function runChannels(createBridge: () => ChannelBridge) {
  const channels = await readChannels()
  if (channels.length === 0)
    throw new Error(`No channel is set up. Enter one under "channels" in ${getSettingsPath('user', '')}.`)
  hideSecretsInLog(channels.flatMap(({ secrets }) => secrets))
  // An error that a platform's library throws late must not end the other channels.
  process.on('uncaughtException', (error) => console.error('Unhandled error:', error))
  const unlock = lockHost()
  const stop = await startChannelHost(channels, createBridge).catch((error: unknown) => {
    unlock()
    throw error
  })

  let isEnding = false
  async function end() {
    if (isEnding) return
    isEnding = true
    await stop()
    unlock()
    process.exit(0)
  }
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end())
}
