/*
 * Connects chat channels to an engine and keeps them going when that engine ends.
 * `startChannelHost` starts the bridge, sets up the channels and only then connects them; calls
 * and questions of the engine go back through the router to the channel that has the session. When
 * a bridge disconnects, another takes its place in the shared `Host`, while the channels, the
 * router and the loops stay. The function it gives ends all in an order that lets chats hear of
 * interrupted turns.
 */
import { errorText } from '@lumet/core/error-text'
import type { ChannelBase } from '@lumet/engine-channels/base/channel-base'
import type { ChannelBridge } from '@lumet/engine-channels/bridge/channel-bridge'
import { getChannelsFolder } from '@lumet/engine-channels/files/channel-files'
import { nextFireTime } from '@lumet/engine-channels/loops/cron-times'
import { createLoopController } from '@lumet/engine-channels/loops/loop-controller'
import { ChannelLoopScheduler } from '@lumet/engine-channels/loops/loop-scheduler'
import { ChannelLoopStore } from '@lumet/engine-channels/loops/loop-store'
import { removeOldFiles } from '@lumet/engine-channels/media/inbound-files'
import { SessionRouter } from '@lumet/engine-channels/routing/session-router'
import { errorLine, logChannel } from '@lumet/engine-channels/text/channel-log'
import { endTurns } from '@lumet/engine-channels/turns/end-turns'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { variableReader } from '../settings/variables'
import type { ConfiguredChannel } from './channel-settings'
import { keepConnected } from './keep-connected'
import { channelMemoryFiles } from './memory-files'
import { memoryIntentClassifier } from './memory-intent-classifier'
import { startWebhookReceiver } from './webhook-receiver'

const DEFAULT_WEBHOOK_PORT = 7780
const LOOK_FOR_OLD_FILES_MS = 60 * 60_000
const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 60_000

/** The state of one host, which all its channels share. */
interface Host {
  /**
   * Changes with each new engine, so read it here when it is needed rather than keep a copy.
   */
  bridge: ChannelBridge
  router: SessionRouter
  channels: Map<string, ChannelBase>
  /**
   * Tells a wanted end from a crash: once true, no disconnect leads to a new engine. It is never
   * set back.
   */
  isStopping: boolean
}

/** Runs the channels on the engine that `createBridge` reaches, again and again if need be. Gives the way to end all. */
export async function startChannelHost(
  configured: ConfiguredChannel[],
  createBridge: () => ChannelBridge,
): Promise<() => Promise<void>> {
  const folder = getChannelsFolder()
  const bridge = createBridge()
  // If the first engine can't start, the caller gets the error; only later ones are tried again.
  await bridge.start()
  const router = new SessionRouter(bridge, folder, 'user', join(folder, 'sessions.json'))
  const loops = new ChannelLoopStore(join(folder, 'loops.json'))
  const host: Host = { bridge, router, channels: new Map(), isStopping: false }
  for (const one of configured) {
    try {
      addChannel(host, one, loops)
    } catch (error) {
      console.error(`[${one.name}] This channel is left out: ${errorText(error)}`)
    }
  }
  router.restoreRoutes()
  followBridge(host, createBridge)

  const scheduler = new ChannelLoopScheduler({ store: loops, channels: host.channels, nextFireTime })
  scheduler.start()
  void removeOldFiles()
  const cleaning = setInterval(() => void removeOldFiles(), LOOK_FOR_OLD_FILES_MS)
  const closeReceiver = await receiveWebhooks(host)
  const disconnects = [...host.channels.values()].map(keepConnected)

  return async () => {
    // Comes first, since stopping the bridge below may be reported as a disconnect, which would
    // otherwise start another engine.
    host.isStopping = true
    scheduler.stop()
    clearInterval(cleaning)
    closeReceiver()
    // Done while the channels are still connected, as people are told that their turn ends without
    // an answer.
    await Promise.all([...host.channels.values()].map(endTurns))
    await Promise.all(disconnects.map((disconnect) => disconnect()))
    router.clearAll()
    host.bridge.stop()
  }
}

function addChannel(
  { bridge, router, channels }: Host,
  { name, plugin, config }: ConfiguredChannel,
  loops: ChannelLoopStore,
) {
  mkdirSync(config.cwd, { recursive: true })
  const readVariable = variableReader()
  const channel = plugin.createChannel(name, config, bridge, {
    router,
    channelMemory: channelMemoryFiles,
    memoryIntentClassifier,
    loopController: createLoopController(loops),
    proxy: config.proxy || readVariable('HTTPS_PROXY') || readVariable('https_proxy'),
  })
  // The channel may have decided otherwise than its settings.
  router.setChannelScope(name, channel.config.sessionScope ?? 'user')
  router.setChannelApprovalMode(name, config.approvalMode)
  // Last, so that a channel that failed on the way gets no events, loops or connection.
  channels.set(name, channel)
}

async function receiveWebhooks({ channels }: Host): Promise<() => void> {
  // Without a channel that has sources no port is opened, and the caller gets a function that does
  // nothing.
  if (![...channels.values()].some(({ config }) => config.webhooks?.sources)) return () => {}
  const port = Number(variableReader()('ORVAN_WEBHOOK_PORT') ?? DEFAULT_WEBHOOK_PORT)
  try {
    const receiver = await startWebhookReceiver(channels, port)
    console.error(`Events are received on http://127.0.0.1:${receiver.port}`)
    return receiver.close
  } catch (error) {
    // The chats go on without.
    console.error(`No events can be received: ${errorText(error)}`)
    return () => {}
  }
}

/** Hands what the engine reports to the channel whose session it is about, and replaces an engine that has ended. */
function followBridge(host: Host, createBridge: () => ChannelBridge) {
  // The handlers belong to this one bridge, so each new bridge needs its own call.
  const { bridge, router, channels } = host
  const channelOf = (sessionId: string) => channels.get(router.getTarget(sessionId)?.channelName ?? '')

  bridge.on('toolCall', (event) => channelOf(event.sessionId)?.dispatchToolCall(event))
  bridge.on('permissionRequest', (event) => {
    const channel = channelOf(event.sessionId)
    if (!channel) {
      // Nobody could be asked.
      void bridge.respondToPermission(event.requestId, { outcome: { outcome: 'cancelled' } })
      return
    }
    // Nobody waits for this, and by default Node ends the process on a rejection that nobody
    // catches.
    channel.dispatchPermissionRequest(event).catch((error: unknown) => {
      logChannel(channel, `a permission request could not be sent: ${errorLine(error)}`)
    })
  })
  bridge.on('permissionResolved', (event) => {
    for (const channel of channels.values()) channel.onPermissionResolved(event)
  })
  bridge.on('sessionDied', ({ sessionId }) => {
    // Looked up before the router hears of the death, as it may forget the route then.
    const channel = channelOf(sessionId)
    router.handleSessionDied(sessionId)
    channel?.onSessionDied(sessionId)
  })
  bridge.on('error', (error) => console.error(`The engine reported: ${errorLine(error)}`))
  bridge.on('disconnected', () => {
    if (!host.isStopping) void replaceBridge(host, createBridge)
  })
}

async function replaceBridge(host: Host, createBridge: () => ChannelBridge) {
  // The pauses double up to the limit: 1, 2, 4, 8, 16, 32, then 60 seconds each time. `continue`
  // goes through that step, too.
  for (let pause = FIRST_PAUSE_MS; !host.isStopping; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    // `ref: false` lets the process end during the pause if nothing else keeps it running.
    await sleep(pause, undefined, { ref: false })
    if (host.isStopping) return
    const bridge = createBridge()
    try {
      await bridge.start()
    } catch (error) {
      console.error(`The engine did not start: ${errorText(error)}`)
      continue
    }
    // The host may have been stopped during the start. That stopped the bridge in `host`, which is
    // still the old one, so this one has to be ended here.
    if (host.isStopping) return bridge.stop()
    host.bridge = bridge
    for (const channel of host.channels.values()) channel.setBridge(bridge)
    // From here on the end of this engine is noticed, too; the pauses then begin at one second
    // again.
    followBridge(host, createBridge)
    for (const channel of host.channels.values()) logChannel(channel, 'goes on with a new engine')
    return
  }
}
