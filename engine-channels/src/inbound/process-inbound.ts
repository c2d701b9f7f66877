import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSession } from '../base/shared-sessions'
import type { ChannelEnvelope } from '../envelope'
import { findGroupConfig } from '../gates/chat-gates'
import { drainPendingGroupHistory, prependGroupHistoryContext } from '../history/group-history'
import { findMemoryIntent, handleChannelMemoryIntent } from '../memory/handle-memory-intent'
import { logChannel, logId } from '../text/channel-log'
import { sanitizeLogText } from '../text/sanitize-text'
import { writtenBefore } from '../text/written-before'
import { BlockStreamer } from '../turns/block-streamer'
import { abandonTurn, CLEAR_CANCEL_TIMEOUT_MS } from '../turns/cancel-turn'
import { bufferMessage, isBuffered } from '../turns/collect-buffer'
import { nameQuestion } from '../turns/name-question'
import { createPromptState } from '../turns/prompt-state'
import { runTurn } from '../turns/run-turn'
import { generationOf, queueTurn } from '../turns/turn-queue'
import { parseCommand } from './parse-command'
import { buildPromptText, CROSSED_NOTE, findImages, STEER_NOTE } from './prompt-text'
import { readSessionContext } from './session-context'
import { readShellLine, refuseShellLine, runShellLine } from './shell-line'

const WAITS_FOR_ANSWER =
  'The agent first needs an answer to its request above. It reads your message after that.'
/** A "yes" in words does that, too. */
const STOPPED_ASKING =
  'Your message has stopped what the agent asked a permission for. Should it ask again, allow it by'

/** What follows once a message was let in. Completes when it is answered, or waits to become part of a later turn. */
export async function processInbound(channel: ChannelBase, envelope: ChannelEnvelope): Promise<void> {
  if (!channel.preflightedEnvelopes.delete(envelope))
    throw new Error('processInbound called without a successful preflightInbound check.')
  channel.unanswered.add(envelope)
  try {
    await handOver(channel, envelope)
  } finally {
    channel.arrivals.pass(envelope)
    if (!isBuffered(channel, envelope)) channel.unanswered.remove(envelope)
  }
}

async function handOver(channel: ChannelBase, envelope: ChannelEnvelope): Promise<void> {
  const isCoalesced = channel.coalescedEnvelopes.delete(envelope)
  if (!isCoalesced && (await answerWithoutAgent(channel, envelope))) return

  const { isGroup } = envelope
  const sessionId = await channel.router.resolve(envelope, channel.config.cwd)
  const shellLine = isCoalesced ? undefined : readShellLine(channel, envelope)
  if (shellLine && (await runShellLine(channel, sessionId, envelope, shellLine))) return

  const isCommand = isRecognizedCommand(channel, envelope.text, sessionId)
  const isShared = isGroup || channel.config.sessionScope === 'single'
  const text = isCommand
    ? buildPromptText({ ...envelope, referencedText: undefined }, false)
    : buildPromptText(envelope, isShared && !envelope.alreadyPrefixed)
  await dispatch(channel, envelope, sessionId, text, isCommand)
}

/** True when the channel itself had the answer. */
async function answerWithoutAgent(channel: ChannelBase, envelope: ChannelEnvelope): Promise<boolean> {
  const intent = await findMemoryIntent(channel, envelope.text)
  await channel.arrivals.turnOf(envelope)
  if (intent) {
    await handleChannelMemoryIntent(channel, envelope, intent)
    return true
  }
  const command = parseCommand(envelope.text)
  const handler = command && channel.commands.get(command.name)
  if (handler && (await handler(envelope, command.args))) return true
  return refuseShellLine(channel, envelope)
}

/** A command of the channel's, or one that the agent is known to have. */
function isRecognizedCommand(channel: ChannelBase, text: string, sessionId: string): boolean {
  const command = parseCommand(text)
  if (!command) return false
  if (channel.commands.has(command.name)) return true
  const name = text.trim().slice(1).split(/\s/, 1)[0]!
  return channel
    .getDadudCommandsForSession(sessionId)
    .some((known) => known.name === name || known.altNames?.includes(name))
}

/** Decides what the message does to a session at work, and queues its own turn. */
async function dispatch(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  sessionId: string,
  text: string,
  isCommand: boolean,
): Promise<void> {
  let promptText = text
  let endWatch = () => {}
  const running = channel.activePrompts.get(sessionId)
  if (running) {
    const mode = dispatchModeOf(channel, envelope)
    const isAsking = channel.pendingPermissions.isOpenIn(sessionId)
    const tell = (notice: string) => isAsking && channel.reply(envelope, notice).catch(() => {})
    if (mode === 'collect') {
      void tell(WAITS_FOR_ANSWER)
      return bufferMessage(channel, sessionId, { text, envelope })
    }
    // The caption stands on the first picture; the others must not stop what it asks for.
    const isOfAlbum = envelope.albumId !== undefined && envelope.albumId === running.envelope?.albumId
    // People change their own mind. What somebody else has asked in the group still wants its answer.
    const isOwn = running.senderId === envelope.senderId
    if (mode === 'steer' && isOwn && !running.isLoop && !isOfAlbum && steer(channel, envelope, sessionId)) {
      if (!isCommand) promptText = `${STEER_NOTE}\n\n${text}`
      endWatch = watchSteering(channel, sessionId)
      void tell(`${STOPPED_ASKING} ${channel.addressCommand('/approve')}`)
    } else void tell(WAITS_FOR_ANSWER)
  }

  // The engine knows its commands by the first character: nothing may stand before them.
  const claimsContext = !isCommand && !channel.instructedSessions.has(sessionId)
  if (claimsContext) channel.instructedSessions.add(sessionId)
  const generation = generationOf(channel, sessionId)
  const turn = queueTurn(channel, sessionId, async () => {
    endWatch()
    const isStale = () =>
      dropQueuedTurnIfStale(channel, sessionId, generation, envelope) ||
      dropTurnOfRemovedSender(channel, envelope)
    if (isStale()) return
    const context = isCommand ? [] : await claimContext(channel, envelope, sessionId, claimsContext)
    if (isStale()) return
    const history = isCommand ? [] : drainPendingGroupHistory(channel, envelope)
    const written = isCommand ? undefined : writtenBefore(envelope.writtenAt!)
    const prompt = [
      ...context,
      prependGroupHistoryContext(channel, promptText, history),
      ...(written
        ? [`This message is from ${written}: "today", "now" and the like mean that moment in it.`]
        : []),
      ...(!isCommand && envelope.writtenAt! < (channel.answeredAt.get(sessionId) ?? 0) ? [CROSSED_NOTE] : []),
    ].join('\n\n')
    await runChatTurn(channel, envelope, sessionId, prompt)
  })
  channel.arrivals.pass(envelope)
  await turn
}

function dispatchModeOf({ config }: ChannelBase, { isGroup, chatId }: ChannelEnvelope) {
  const group = isGroup ? findGroupConfig(config.groups, chatId) : undefined
  const mode: string = group?.dispatchMode ?? config.dispatchMode ?? 'steer'
  if (mode === 'steer' || mode === 'collect' || mode === 'followup') return mode
  throw new Error(`Unknown dispatch mode: ${mode}`)
}

/** Stops the running turn for the sake of the new message; false when the sender may not. */
function steer(channel: ChannelBase, envelope: ChannelEnvelope, sessionId: string): boolean {
  const sender = logId(envelope.senderId)
  if (!isAuthorizedForSharedSession(channel, envelope)) {
    logChannel(
      channel,
      `steer denied for ${sender} in shared session (chat=${logId(envelope.chatId)}); queuing instead`,
    )
    return false
  }
  const running = channel.activePrompts.get(sessionId)!
  if (!running.cancelled) {
    logChannel(channel, `steer: cancelled active turn for ${sender} in session ${logId(sessionId)}`)
    abandonTurn(channel, running, sessionId, 'steer')
  }
  return true
}

/** Tells the log when the stopped turn doesn't end. Gives the way to end the watch. */
function watchSteering(channel: ChannelBase, sessionId: string): () => void {
  const running = channel.activePrompts.get(sessionId)
  const timer = setTimeout(() => {
    if (channel.activePrompts.get(sessionId) === running)
      logChannel(
        channel,
        `steer queued behind active turn for session ${logId(sessionId)}: still waiting after ${CLEAR_CANCEL_TIMEOUT_MS}ms (use /clear to recover)`,
      )
  }, CLEAR_CANCEL_TIMEOUT_MS)
  timer.unref()
  return () => clearTimeout(timer)
}

/** True when the conversation was cleared after the message had been queued. */
function dropQueuedTurnIfStale(
  channel: ChannelBase,
  sessionId: string,
  generation: number,
  { senderId, text }: ChannelEnvelope,
): boolean {
  if (generationOf(channel, sessionId) === generation) return false
  logChannel(
    channel,
    `dropped queued turn from ${logId(senderId)} for session ${logId(sessionId)}: session was cleared before it ran (text: ${sanitizeLogText(text, 80)})`,
  )
  return true
}

/** True when the operator has taken the sender off the list after the message had been let in. */
function dropTurnOfRemovedSender(channel: ChannelBase, { senderId }: ChannelEnvelope): boolean {
  if (channel.gate.isAllowed(senderId)) return false
  logChannel(channel, `dropped queued turn from ${logId(senderId)}, who may not write any more`)
  return true
}

/** The session's first turn tells what the agent must know; a later one does when that failed or has changed. */
async function claimContext(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  sessionId: string,
  wasClaimed: boolean,
): Promise<string[]> {
  if (!wasClaimed && channel.instructedSessions.has(sessionId)) return []
  channel.instructedSessions.add(sessionId)
  return (await readSessionContext(channel, sessionId, envelope)).pieces
}

async function runChatTurn(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  sessionId: string,
  prompt: string,
): Promise<void> {
  const state = createPromptState(envelope, envelope)
  const { chatId } = envelope
  const streamer = createStreamer(channel, envelope, sessionId)
  state.stopStreaming = () => streamer?.stop()
  await runTurn(channel, {
    sessionId,
    state,
    label: `turn ${logId(envelope.messageId)}`,
    ask: (bridge) => bridge.prompt(sessionId, prompt, { images: findImages(envelope) }),
    onChunk: (chunk) => streamer?.push(chunk),
    async deliver(answer, hasStreamed) {
      if (!streamer) return channel.onResponseComplete(chatId, answer, sessionId)
      if (!hasStreamed) streamer.push(answer)
      await streamer.flush()
    },
  })
}

/** Only for a channel that sends its answers in pieces. */
function createStreamer(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  sessionId: string,
): BlockStreamer | undefined {
  const { blockStreaming, blockStreamingChunk, blockStreamingCoalesce } = channel.config
  if (blockStreaming !== 'on') return undefined
  return new BlockStreamer({
    minChars: blockStreamingChunk?.minChars ?? 400,
    maxChars: blockStreamingChunk?.maxChars ?? 1000,
    idleMs: blockStreamingCoalesce?.idleMs ?? 1500,
    send: (block) =>
      channel.sendResponseMessage(envelope.chatId, nameQuestion(channel, envelope, block), sessionId),
  })
}
