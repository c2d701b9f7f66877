/*
 * Turns a press on a plan's button into an approval for the session. `press` trades the token for
 * the plan and checks that chat, binding and plan still belong together. It then accepts at once,
 * or stores a pending entry and sends `/compact`. In the second case `finishCompactAccept` has to
 * be called when the compaction ends: it takes the entry and sends the approval.
 */
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { join } from 'node:path'
import type { BindingStore } from '../bindings/binding-store'
import type { ButtonPress, MessagingAdapter } from '../messaging-adapter'
import type { MessagingLogger } from '../messaging-logger'
import type { MessagingSessions } from '../messaging-sessions'
import type { PlanTokens } from './plan-tokens'

const COMPACT_ACCEPT_TTL_MS = 10 * 60 * 1000

interface PendingCompactAccept {
  sessionId: string
  platform: MessagingPlatform
  channelId: string
  createdAt: number
}

/** Accepts plans from a chat, at once or after the conversation was compacted. */
export class PlanButtons {
  /** One a session. The app may end during the compaction, which the next start goes on with. */
  private readonly pending: OpenMessages<PendingCompactAccept>

  constructor(
    private readonly sessions: MessagingSessions,
    private readonly bindings: BindingStore,
    private readonly tokens: PlanTokens,
    private readonly findAdapter: (platform: MessagingPlatform) => MessagingAdapter | undefined,
    storageDir: string,
    private readonly log: MessagingLogger,
  ) {
    this.pending = new OpenMessages(join(storageDir, 'compact-accepts.json'))
  }

  async press(adapter: MessagingAdapter, press: ButtonPress, action: string, token: string): Promise<void> {
    // An unknown action returns before the token is taken, so it doesn't use the plan up.
    if (!token || !['accept', 'compact'].includes(action)) return
    const { platform, channelId } = press
    const binding = this.bindings.findByChannel(platform, channelId)
    // Taken before the first await, so of two quick presses only one gets the plan. The other
    // finds none and is told that it has expired.
    const plan = this.tokens.take(token)
    if (plan?.messageId) await adapter.clearButtons?.(channelId, plan.messageId)
    // A known plan in a chat without a binding ends silently, after its buttons are gone.
    if (plan && !binding) return
    // Whoever has moved to another session accepts nothing. A slow chat still shows what a window has answered.
    const isSame = plan && binding?.id === plan.bindingId
    if (!isSame || !(await this.sessions.isPlanOpen(binding.sessionId, plan.planId))) {
      const text = '⚠️ This plan has expired. Retry from the desktop app.'
      return void (await adapter.sendText(channelId, text))
    }
    if (action === 'accept') await this.accept(adapter, channelId, binding.sessionId)
    else await this.compactFirst(adapter, channelId, binding.sessionId, plan)
  }

  private async accept(adapter: MessagingAdapter, channelId: string, sessionId: string): Promise<void> {
    // The text starts as the success and the catch replaces it, so the chat gets one answer either
    // way.
    let text = '✅ Plan accepted. Dadud resuming.'
    try {
      await this.sessions.acceptPlan(sessionId)
    } catch (error) {
      this.log.error('acceptPlan failed', { event: 'plan_accept_failed', sessionId, error })
      text = "❌ Couldn't accept the plan. Check the desktop app."
    }
    await adapter.sendText(channelId, text)
  }

  private async compactFirst(
    adapter: MessagingAdapter,
    channelId: string,
    sessionId: string,
    { planPath, planId }: { planPath: string; planId: string },
  ): Promise<void> {
    let text = '♻️ Compacting conversation, then executing the plan…'
    // Drops an older entry of this session first, which keeps it at one a session.
    this.takePending(sessionId)
    // Stored before the compaction is asked for, so that its end finds the entry however soon it
    // comes.
    this.pending.add({ sessionId, platform: adapter.platform, channelId, createdAt: Date.now() })
    try {
      await this.sessions.setPendingPlanExecution(sessionId, planPath, planId)
      await this.sessions.deliverMessage(sessionId, '/compact')
    } catch (error) {
      // Without this, a later compaction of the same session would accept a plan whose start was
      // reported as failed.
      this.takePending(sessionId)
      this.log.error('compact dispatch failed', { event: 'plan_compact_failed', sessionId, error })
      text = "❌ Couldn't start compaction. Check the desktop app."
    }
    await adapter.sendText(channelId, text)
  }

  /** The session's conversation was compacted: a plan that waited for it goes on. */
  async finishCompactAccept(sessionId: string): Promise<void> {
    // Taken before any await, so a second call for the same session finds nothing to do.
    const pending = this.takePending(sessionId)
    if (!pending) return
    // An entry made at 12:00 whose compaction ends at 12:11 is dropped. Only the log hears of it,
    // not the chat.
    if (Date.now() - pending.createdAt > COMPACT_ACCEPT_TTL_MS) {
      return this.log.warn('dropping stale compact-accept entry', { event: 'plan_compact_stale', sessionId })
    }
    let text = '✅ Plan executing after compaction.'
    try {
      // A window may have sent the approval already, or another message may have dropped the plan.
      if (!(await this.sessions.markPendingPlanExecutionDispatched(sessionId))) return
      await this.sessions.acceptPlan(sessionId)
      await this.sessions.clearPendingPlanExecution(sessionId)
    } catch (error) {
      const meta = { event: 'plan_post_compact_accept_failed', sessionId, error }
      this.log.error('post-compaction acceptPlan failed', meta)
      text = "❌ Compaction finished but the plan couldn't execute. Check the desktop app."
    }
    // The entry holds just the platform's name, since it may come from an earlier run. Without a
    // connection the plan still goes on and only the text is left out.
    const adapter = this.findAdapter(pending.platform)
    if (adapter?.isConnected()) await adapter.sendText(pending.channelId, text)
  }

  renameSession(oldId: string, newId: string): void {
    const pending = this.takePending(oldId)
    // `finishCompactAccept` searches by session id, so the entry has to follow the new one. It
    // keeps its `createdAt`, and the ten minutes run on.
    if (pending) this.pending.add({ ...pending, sessionId: newId })
  }

  private takePending(sessionId: string): PendingCompactAccept | undefined {
    const pending = this.pending.find((each) => each.sessionId === sessionId)
    this.pending.remove(pending)
    return pending
  }
}
