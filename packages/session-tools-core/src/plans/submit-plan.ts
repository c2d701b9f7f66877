/*
 * Takes the path of a plan that is already on disk, checks it, records it for the session and
 * tells the app through a callback. The checks run first, so a refused path is neither recorded
 * nor announced.
 */
import { existsSync } from 'node:fs'
import * as z from 'zod'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { errorResponse, sessionTool, successResponse } from '../session-tool'
import { isPathInPlansDir, setLastPlanFilePath } from './submitted-plans'

export const submitPlan = sessionTool({
  name: 'SubmitPlan',
  description: `Submit a plan for the user to review.

Write the plan to a Markdown file in the session's plans folder first, with \`write_file\`. The user then sees it in a view of its own.

**IMPORTANT:** Execution pauses automatically once this tool returns. No further text or tool call of this turn is processed; the conversation goes on when the user accepts, changes or rejects the plan. Let nothing follow this call.`,
  inputSchema: z.object({
    planPath: z.string().describe('Absolute path to the plan markdown file you wrote'),
  }),
  failure: 'Failed to read plan file',
  async handler({ sessionId, workspacePath, plansFolderPath, callbacks }, { planPath }) {
    // Comes before the existence check, so the answer doesn't reveal whether a file outside the
    // folder exists.
    if (!isPathInPlansDir(planPath, workspacePath, sessionId)) {
      return errorResponse(`Plan file must be inside the session plans directory: ${plansFolderPath}`)
    }
    if (!existsSync(planPath)) {
      return errorResponse(
        `Plan file not found at ${planPath}. Please write the plan file first using the Write tool.`,
      )
    }
    // The content isn't used. The read is there to reject, before anything is recorded, when the
    // file can't be read.
    await readRegularFile(planPath)
    // Recorded before the callback, so that getLastPlanFilePath already returns this plan while
    // the callback runs.
    setLastPlanFilePath(sessionId, planPath)
    // The model would go on as soon as it had the result.
    await callbacks.onPlanSubmitted?.(planPath)
    return successResponse('Plan submitted for review. Waiting for user feedback.')
  },
})
