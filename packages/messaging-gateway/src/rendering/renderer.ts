import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { StoredBinding } from '../bindings/binding-store'
import { idStartOf, type MessagingAdapter } from '../messaging-adapter'
import type { MessagingSessions } from '../messaging-sessions'
import type { PlanTokens } from '../plans/plan-tokens'
import { createChatState, type Chat, type ChatState } from './chat-state'
import { INTERRUPTED_LABEL, type OpenBubbles } from './open-bubbles'
import { removeStatus, sendAnswer, showStatus, THINKING_LABEL } from './progress-bubble'
import { closeRequests, showPermissionRequest, showPlan, withdrawPlan } from './requests'
import { sendText } from './sending'
import { finishLiveMessage, stopEdits, streamPiece } from './streamed-answers'
import { appendFinal, extractErrorMessage, readableToolName } from './texts'
import type { UnsentAnswers } from './unsent-answers'

type EventOfType<Type extends SessionEvent['type']> = Extract<SessionEvent, { type: Type }>

/**
 * Writes a session's events into its chats. An event is taken in at once, and its chat's outbox sends what comes of it:
 * so nobody waits for a slow chat, and the chat still gets everything in order.
 */
export class Renderer {
  /** By binding id. */
  private readonly states = new Map<string, ChatState>()

  constructor(
    private readonly planTokens: PlanTokens,
    private readonly openBubbles?: OpenBubbles,
    private readonly unsentAnswers?: UnsentAnswers,
    private readonly sessions?: Pick<MessagingSessions, 'isPlanning'>,
  ) {}

  /** Completes when the chat has what came of the event, or fails when the chat refused it. */
  async handle(event: SessionEvent, binding: StoredBinding, adapter: MessagingAdapter): Promise<void> {
    const { openBubbles, unsentAnswers } = this
    const chat: Chat = { binding, adapter, state: this.getState(binding), openBubbles, unsentAnswers }
    const { outbox } = chat.state
    switch (event.type) {
      case 'permission_request': {
        const { request } = event
        const { asked } = chat.state
        if (!request.requestId || asked.has(request.requestId)) return
        asked.add(request.requestId)
        const said = finishLiveMessage(chat)
        const shown = outbox.add(() => showPermissionRequest(chat, request))
        shown.catch(() => asked.delete(request.requestId))
        return all(said, shown)
      }
      case 'permission_answered':
        chat.state.asked.delete(event.requestId)
        return outbox.add(() => closeRequests(chat, event.requestId))
      case 'plan_submitted':
        return all(
          finishLiveMessage(chat),
          // Where the plan's question waited, the answer to the one before is still to be sent.
          chat.state.answer ? sendAnswer(chat) : removeStatus(chat),
          outbox.add(() => {
            const freesAgent = this.sessions?.isPlanning(event.sessionId)
            return showPlan(chat, event.message, this.planTokens, freesAgent)
          }),
        )
      case 'auth_request': {
        const text = `🔑 ${event.message.content}\nSign in with the desktop app to continue.`
        return outbox.add(() => sendText(chat, text))
      }
      case 'info':
        // Another model answers, or the data come from elsewhere.
        if (event.level === 'warning') await outbox.add(() => sendText(chat, `⚠️ ${event.message}`))
        return
      case 'user_message':
        chat.state.isWaiting = true
        return all(
          // The work on this message may take long, or wait for a permission: the answer to the one before is ready.
          event.status !== 'queued' && chat.state.answer ? sendAnswer(chat) : Promise.resolve(),
          outbox.add(() => withdrawPlan(chat, this.planTokens)),
        )
      case 'error':
      case 'typed_error':
        return all(
          endRun(chat),
          outbox.add(() => sendText(chat, `❌ ${extractErrorMessage(event.error)}`)),
        )
      case 'complete':
        // Where a bubble of that turn stands, it says so already.
        if (event.wasKilled && !openBubbles?.saysInterrupted(binding.channelId)) chat.state.isWaiting = true
        return endRun(chat, event.wasCutShort)
      case 'interrupted':
        // What was written since may go on at once, and the answer to that would follow this one without a word.
        return all(
          event.message ? endRun(chat, true) : Promise.resolve(),
          ...(event.withdrawn ?? [])
            .filter(({ id }) => id.startsWith(idStartOf(binding)))
            .map((message) => outbox.add(() => sendText(chat, describeUnread(message)))),
        )
      case 'session_deleted':
        return endRun(chat, true)
      case 'text_delta':
        if (binding.config.responseMode === 'streaming' && event.delta) await streamPiece(chat, event.delta)
        return
      case 'text_complete':
        return takeText(chat, event)
      case 'tool_start':
        return showTool(chat, event)
      case 'tool_result':
        if (binding.config.responseMode === 'progress' && chat.state.bubble.isWanted) {
          await showStatus(chat, THINKING_LABEL)
        }
    }
  }

  /** An answer that the app could not send before it ended. */
  async sendLate(text: string, binding: StoredBinding, adapter: MessagingAdapter): Promise<void> {
    const state = this.getState(binding)
    await all(
      this.openBubbles?.removeOld(adapter, binding.channelId) ?? Promise.resolve(),
      state.outbox.add(() => sendText({ binding, adapter, state }, text)),
    )
  }

  /** For the end of the app: whoever waits for an answer hears that none will come. */
  async interrupt(binding: StoredBinding, adapter: MessagingAdapter): Promise<void> {
    const state = this.states.get(binding.id)
    const { openBubbles, unsentAnswers } = this
    if (state && isAtWork(state)) await endRun({ binding, adapter, state, openBubbles, unsentAnswers }, true)
  }

  /** Completes when the chats have all that was written for them. */
  async settled(): Promise<void> {
    await Promise.all([...this.states.values()].map(({ outbox }) => outbox.settled()))
  }

  /** Forgets the chats of all other bindings. Those that were disconnected also get nothing of what waits for them. */
  keepOnly(bindings: StoredBinding[]): void {
    for (const [bindingId, { channelId, outbox, live, bubble, forgetAnswer }] of this.states) {
      if (bindings.some(({ id }) => id === bindingId)) continue
      // If the former session still answers, that takes its place.
      if (bubble.messageId !== undefined) this.openBubbles?.leaveToNext(channelId, bubble.messageId)
      if (!bindings.some((other) => other.channelId === channelId)) outbox.end()
      stopEdits(live)
      for (const forget of forgetAnswer) forget()
      this.states.delete(bindingId)
    }
  }

  /** Whether the chat has had anything of its session since it was bound. */
  isFollowing({ id }: StoredBinding): boolean {
    return this.states.has(id)
  }

  private getState(binding: StoredBinding): ChatState {
    const state = this.states.get(binding.id) ?? createChatState(binding)
    this.states.set(binding.id, state)
    return state
  }
}

function describeUnread({ content, attachments = [] }: Message): string {
  const lines = [content, ...attachments.map(({ name }) => `📎 ${name}`)].filter(Boolean)
  return `⚠️ The agent was stopped before it read this. Send it again if it still counts:\n\n${lines.join('\n')}`
}

async function all(...sent: Promise<void>[]): Promise<void> {
  await Promise.all(sent)
}

function isAtWork({ isWaiting, bubble }: ChatState): boolean {
  return isWaiting === true || bubble.isWanted === true
}

/** Whatever the mode is now: it may have changed in the middle of the run. */
function endRun(chat: Chat, wasCutShort = false): Promise<void> {
  const { state } = chat
  // People would wait for an answer, or take the beginning of one for all of it.
  if (wasCutShort && isAtWork(state)) state.answer = appendFinal(state.answer, INTERRUPTED_LABEL)
  state.isWaiting = false
  state.asked.clear()
  return all(
    finishLiveMessage(chat),
    sendAnswer(chat),
    state.outbox.add(() => closeRequests(chat)),
  )
}

async function takeText(chat: Chat, { text, isIntermediate }: EventOfType<'text_complete'>): Promise<void> {
  const { binding, state, unsentAnswers } = chat
  const { responseMode } = binding.config
  if (responseMode === 'streaming') return finishLiveMessage(chat, text)
  if (!isIntermediate && text.trim()) {
    state.answer = appendFinal(state.answer, text)
    if (unsentAnswers) state.forgetAnswer.push(unsentAnswers.add(binding, text))
  }
  if (responseMode === 'progress') await showStatus(chat, THINKING_LABEL)
}

async function showTool(chat: Chat, event: EventOfType<'tool_start'>): Promise<void> {
  const { toolDisplayMeta, toolDisplayName, toolName } = event
  const { adapter, binding, state } = chat
  const { responseMode, showToolActivity } = binding.config
  const name = toolDisplayMeta?.displayName || readableToolName(toolDisplayName || toolName || 'tool')
  if (responseMode === 'progress') return showStatus(chat, `🔧 ${name}…`)
  if (responseMode === 'final_only') return
  if (!showToolActivity) return state.outbox.add(() => adapter.sendTyping(binding.channelId), 'typing')
  return all(
    finishLiveMessage(chat),
    state.outbox.add(() => sendText(chat, `🔧 ${name}...`)),
  )
}
