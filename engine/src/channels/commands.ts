import { AcpBridge } from '@lumet/engine-channels/bridge/acp-bridge'
import { DaemonChannelBridge } from '@lumet/engine-channels/bridge/daemon-channel-bridge'
import type { ChannelBridge } from '@lumet/engine-channels/bridge/channel-bridge'
import { getChannelsFolder } from '@lumet/engine-channels/files/channel-files'
import { PairingStore } from '@lumet/engine-channels/gates/pairing-store'
import { createInterface } from 'node:readline'
import { Writable } from 'node:stream'
import { asRecord, getSettingsPath, readSettings } from '../settings/settings-file'
import { startChannelHost } from './channel-host'
import { readChannels } from './channel-settings'
import { lockHost } from './host-lock'
import { hideSecretsInLog } from './log-without-secrets'

/** Else it would name files to people who have only their phone. */
const FOR_MESSENGERS =
  'People write to you from a messenger. They can open no files of this machine, unless you are told how to send some: what they need to know stands in your answer.'

/** Runs one of the commands about chat channels; false when there is no such command. */
export async function runChannelCommand(command: 'channel' | 'serve', args: string[]): Promise<boolean> {
  const words = [command, ...args].join(' ')
  if (words === 'channel start') {
    await runChannels(() => new AcpBridge({ cliEntryPath: process.argv[1]!, cwd: getChannelsFolder() }))
    return true
  }
  if (words === 'serve') {
    await serveEngine()
    return true
  }
  if (words === 'channel configure-weixin') {
    await configureWeixin()
    return true
  }
  const [first, second, name, code, ...others] = args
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

/** The bot's token is typed, so that no list of commands keeps it, and not shown meanwhile. */
async function configureWeixin() {
  const { loadAccount, saveAccount } = await import('@lumet/engine-channels/weixin/account')
  process.stderr.write('Token of the Weixin bot: ')
  let token = ''
  const unseen = new Writable({ write: (_text, _encoding, done) => done() })
  const lines = createInterface({ input: process.stdin, output: unseen, terminal: process.stdin.isTTY })
  for await (const line of lines) {
    token = line.trim()
    break
  }
  process.stderr.write('\n')
  if (!token) throw new Error('No token was given; nothing is changed.')
  saveAccount({ ...loadAccount(), token })
  console.log('The Weixin bot is set up. It answers when the channels are started again.')
}

/** The channels and the engine's sessions in this one process. */
async function serveEngine() {
  const { startEngineDaemon } = await import('./engine-daemon')
  const { openSession, end } = startEngineDaemon()
  const cwd = getChannelsFolder()
  await runChannels(() => new DaemonChannelBridge({ sessionFactory: openSession, cwd }), end)
}

/** Until somebody ends the process. `endEngine` ends what this process runs beside the channels. */
async function runChannels(createBridge: () => ChannelBridge, endEngine?: () => Promise<void>) {
  const channels = await readChannels()
  if (channels.length === 0)
    throw new Error(`No channel is set up. Enter one under "channels" in ${getSettingsPath('user', '')}.`)
  hideSecretsInLog(channels.flatMap(({ secrets }) => secrets))
  // An error that a platform's library throws late must not end the other channels.
  // Whoever read the output may have gone: a failure to write must not be written again and again.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  process.on('uncaughtException', (error) => console.error('Unhandled error:', error))
  process.env.LUMET_EXTRA_SYSTEM_PROMPT ??= FOR_MESSENGERS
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
    await endEngine?.()
    unlock()
    process.exit(0)
  }
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end())
}
