/*
 * Replaces the labels of a session after checking that the session exists and that the labels are
 * known. Nothing is set until both checks have passed.
 */
import { explainLabelRejection } from '@lumet/shared/labels/label-resolution'
import * as z from 'zod'
import { errorResponse, sessionTool, successResponse } from '../session-tool'
import { describeTarget, notAvailable, optionalSessionId, refuseUnknownSession } from './target-session'

export const setSessionLabels = sessionTool({
  name: 'set_session_labels',
  description: `Set the labels of the current session, or of another one by its ID. They replace all labels that it has.

Labels are for filtering, and trigger label automations (LabelAdd and LabelRemove events). An empty list clears them.`,
  inputSchema: z.object({
    sessionId: optionalSessionId,
    labels: z
      .array(z.string())
      .describe('The new labels, as "id" or "id::value". They replace all existing ones'),
  }),
  failure: 'Failed to set labels',
  async handler(context, { sessionId, labels }) {
    const { setSessionLabelsFn, resolveLabelsFn } = context.callbacks
    if (!setSessionLabelsFn) return notAvailable('set_session_labels')
    // Comes before the labels are resolved, because these are judged by the workspace of that
    // session.
    const refusal = refuseUnknownSession(context, sessionId)
    if (refusal) return refusal
    const resolution = resolveLabelsFn?.(sessionId, labels)
    // One unknown label refuses the whole list. As the list replaces the old labels, setting only
    // the known part would drop the others silently.
    if (resolution?.unknown.length) return errorResponse(explainLabelRejection(resolution))
    // Without a resolver the labels are set as the agent wrote them.
    const entries = resolution?.resolved ?? labels
    await setSessionLabelsFn(sessionId, entries)
    const target = describeTarget(sessionId)
    return successResponse(
      entries.length > 0 ? `Labels set on ${target}: ${entries.join(', ')}` : `Labels cleared on ${target}.`,
    )
  },
})
