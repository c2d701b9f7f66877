import type { BindingStore } from '../bindings/binding-store'
import type { ButtonPress, MessagingAdapter } from '../messaging-adapter'
import type { MessagingLogger } from '../messaging-logger'
import type { MessagingSessions } from '../messaging-sessions'
import type { PlanTokens } from './plan-tokens'

const COMPACT_ACCEPT_TTL_MS = 10 * 60 * 1000

interface PendingCompactAccept {
  channelId: string
  adapter: MessagingAdapter
  createdAt: number
}

/** Accepts plans from a chat, at once or after the conversation was compacted. */
export class PlanButtons {
  /** By session. */
  private readonly pending = new Map<string, PendingCompactAccept>()

  constructor(
    private readonly sessions: MessagingSessions,
    private readonly bindings: BindingStore,
    private readonly tokens: PlanTokens,
    private readonly log: MessagingLogger,
  ) {}

  async press(adapter: MessagingAdapter, press: ButtonPress, action: string, token: string): Promise<void> {
    if (!token || !['accept', 'compact'].includes(action)) return
    const { platform, channelId } = press
    const binding = this.bindings.findByChannel(platform, channelId)
    const plan = this.tokens.take(token)
    if (plan?.messageId) await adapter.clearButtons?.(channelId, plan.messageId)
    // Whoever was disconnected since, or moved to another session, accepts nothing.
    if (plan && binding?.id !== plan.bindingId) return
    // A slow chat still shows what a window has answered.
    if (!plan || !binding || !(await this.sessions.isPlanOpen(binding.sessionId, plan.planId))) {
      const text = '⚠️ This plan has expired. Retry from the desktop app.'
      return void (await adapter.sendText(channelId, text))
    }
    if (action === 'accept') await this.accept(adapter, channelId, binding.sessionId)
    else await this.compactFirst(adapter, channelId, binding.sessionId, plan.planPath)
  }

  private async accept(adapter: MessagingAdapter, channelId: string, sessionId: string): Promise<void> {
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
    planPath: string,
  ): Promise<void> {
    let text = '♻️ Compacting conversation, then executing the plan…'
    this.pending.set(sessionId, { channelId, adapter, createdAt: Date.now() })
    try {
      await this.sessions.setPendingPlanExecution(sessionId, planPath)
      await this.sessions.deliverMessage(sessionId, '/compact')
    } catch (error) {
      this.pending.delete(sessionId)
      this.log.error('compact dispatch failed', { event: 'plan_compact_failed', sessionId, error })
      text = "❌ Couldn't start compaction. Check the desktop app."
    }
    await adapter.sendText(channelId, text)
  }

  /** The session's conversation was compacted: a plan that waited for it goes on. */
  async finishCompactAccept(sessionId: string): Promise<void> {
    const pending = this.pending.get(sessionId)
    this.pending.delete(sessionId)
    if (!pending) return
    if (Date.now() - pending.createdAt > COMPACT_ACCEPT_TTL_MS) {
      return this.log.warn('dropping stale compact-accept entry', { event: 'plan_compact_stale', sessionId })
    }
    const { adapter, channelId } = pending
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
    if (adapter.isConnected()) await adapter.sendText(channelId, text)
  }

  renameSession(oldId: string, newId: string): void {
    const pending = this.pending.get(oldId)
    if (pending) this.pending.set(newId, pending)
    this.pending.delete(oldId)
  }
}
