/*
 * Passes a message to another session under a heading that names the sender and says how to reply.
 * The checks come first, so the app is called only with a receiver, a text and an ID that is not
 * the sender's own. The call ends with the delivery, without waiting for an answer.
 */
import * as z from 'zod'
import { namedFiles } from '../files/named-files'
import { errorResponse, sessionTool, successResponse } from '../session-tool'
import { notAvailable } from './target-session'

export const sendDadudMessage = sessionTool({
  name: 'send_dadud_message',
  description: `Send a message to another session.

It arrives together with your session ID, so that the other session can answer with this same tool. Get session IDs from list_sessions, or from the result of spawn_session.`,
  inputSchema: z.object({
    sessionId: z.string().describe('Session ID of the receiver'),
    message: z.string().describe('The message to send'),
    attachments: namedFiles,
  }),
  failure: 'Failed to send message',
  async handler({ callbacks, sessionId: ownId }, { sessionId, message, attachments }) {
    const { sendDadudMessageFn, getSessionInfoFn } = callbacks
    if (!sendDadudMessageFn) return notAvailable('send_dadud_message')
    if (!sessionId.trim()) return errorResponse('sessionId is required.')
    if (!message.trim()) return errorResponse('message is required.')
    if (sessionId === ownId) {
      return errorResponse('Cannot send a message to your own session. Use a different sessionId.')
    }
    // The name is a nicety: without the callback, or without an entry for this session, the ID
    // takes its place, as in `[Message from session "s1" (s1)]`.
    const ownName = getSessionInfoFn?.()?.name ?? ownId
    const lines = [
      `[Message from session "${ownId}" (${ownName})]`,
      `Use send_dadud_message with sessionId "${ownId}" to reply.`,
      '',
      '---',
      '',
      message,
    ]
    // Files left out do not make the call an error, since the message itself has arrived by then.
    const leftOut = await sendDadudMessageFn(sessionId, lines.join('\n'), attachments)
    const sent = `Message sent to session ${sessionId}. The session will process it independently.`
    return successResponse(
      leftOut.length > 0
        ? `${sent}\nIt did not get these files, which can't be read or sent: ${leftOut.join(', ')}`
        : sent,
    )
  },
})
