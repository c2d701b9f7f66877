/*
 * Gives the agent a tool that keeps each piece of feedback as its own JSON file in the `feedback`
 * folder under the config directory. The handler turns a blank message away, builds the record,
 * makes the folder and then writes the file, in that order.
 */
import { debug } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import * as z from 'zod'
import { errorResponse, sessionTool, successResponse } from '../session-tool'

export const sendDeveloperFeedback = sessionTool({
  name: 'send_developer_feedback',
  description: `Send freeform feedback to the Orvan Code development team.

Tell of problems that you met, tools that are missing, better workflows, patterns that you noticed. Write detailed Markdown.`,
  inputSchema: z.object({
    message: z
      .string()
      .describe('Feedback in Markdown: what happened, what you expected, what would help, ideas'),
  }),
  failure: 'Failed to send feedback',
  async handler({ sessionId }, { message }) {
    if (!message.trim()) return errorResponse('Feedback message cannot be empty.')
    const now = new Date()
    // The milliseconds put the names in order of time, and up to six base-36 characters keep two
    // messages of the same millisecond apart, as in `fb_1751360000000_k3x9ab`.
    const id = `fb_${now.getTime()}_${Math.random().toString(36).slice(2, 8)}`
    const feedback = { id, timestamp: now.toISOString(), sessionId, message: message.trim() }
    const folder = join(getConfigDir(), 'feedback')
    // With `recursive`, a folder that is there already is no error.
    await mkdir(folder, { recursive: true })
    const path = join(folder, `${id}.json`)
    await writeFile(path, JSON.stringify(feedback, null, 2))
    debug(`[session-tool-context] Developer feedback written to ${path}`)
    return successResponse('Feedback sent to the development team. Thanks for sharing!')
  },
})
