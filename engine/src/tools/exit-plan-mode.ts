/*
 * Asks the user about the finished plan and, on a yes, moves the session from plan mode into the
 * mode that the answer picks; on a no it throws, and the mode stays.
 */
import * as z from 'zod'
import { defineTool, textPreview } from './tool'

export const exitPlanModeTool = defineTool({
  name: 'exit_plan_mode',
  kind: 'switch_mode',
  ruleNames: ['ExitPlanMode'],
  description: 'In plan mode: shows the finished plan to the user and asks to go ahead with it.',
  args: z.object({ plan: z.string().min(1).describe('The plan in Markdown') }),
  title: () => 'Go ahead with this plan?',
  async run({ plan }, { session, askUser, sendUpdate }) {
    if (session.mode !== 'plan') return 'This is not plan mode. Go ahead.'
    const { isAllowed, isAlways } = await askUser('Yes, and let edits pass without asking', textPreview(plan))
    if (!isAllowed) throw new Error('The user wants the plan changed. Stay in plan mode.')
    // Set before the update goes out, which reads the new mode from the session.
    session.mode = isAlways ? 'auto-edit' : 'default'
    sendUpdate({ sessionUpdate: 'current_mode_update', currentModeId: session.mode })
    return 'The user agrees. Plan mode has ended; carry out the plan.'
  },
})
