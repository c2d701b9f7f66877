/*
 * Adds labels to a session by the text of a message. What the rules match is joined with the
 * labels it has, and only a longer list is stored and pushed, in that order. A failure is logged
 * and never reaches the caller.
 */
import { evaluateAutoLabels } from '@lumet/shared/labels/auto-label-evaluation'
import { formatLabelEntry } from '@lumet/shared/labels/label-entry'
import { listLabels } from '@lumet/shared/labels/label-file'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** Gives the session the labels that the workspace's rules find in the message. */
export function addAutoLabels(context: SessionContext, managed: ManagedSession, message: string): void {
  try {
    const matches = evaluateAutoLabels(message, listLabels(managed.workspace.rootPath))
    const before = managed.labels ?? []
    const found = matches.map(({ labelId, value }) => formatLabelEntry(labelId, value))
    const labels = [...new Set([...before, ...found])]
    // The set drops repeats, so for labels without any, an equal length means nothing new: ['a']
    // with a found 'a' stays at 1.
    if (labels.length === before.length) return
    managed.labels = labels
    context.persist(managed)
    pushEvents(context, managed, { type: 'labels_changed', labels })
  } catch (error) {
    context.log.warn(`Auto-label evaluation failed for session ${managed.id}:`, error)
  }
}
