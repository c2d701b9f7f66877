import { readArguments } from '@lumet/shared/utils/given-arguments'
import * as z from 'zod'
import { defineTool, type ToolArguments } from './tool'

const ARGS = z.object({
  todos: z.array(z.object({ content: z.string(), status: z.enum(['pending', 'in_progress', 'completed']) })),
})

/** The list of a call that was taken; some models write it as one text. */
export const readTodos = (args: ToolArguments = {}) => ARGS.safeParse(readArguments(ARGS, args)).data?.todos

export const todoWriteTool = defineTool({
  name: 'todo_write',
  kind: 'other',
  ruleNames: ['TodoWrite'],
  description:
    'Shows the user the list of steps of a longer task. Send the whole list each time something in it changes.',
  args: ARGS,
  // Anything else would be taken for what the turn is about.
  title: () => 'TodoWrite',
  async run({ todos }, { sendUpdate }) {
    sendUpdate({ sessionUpdate: 'plan', entries: todos })
    return 'Todo list updated'
  },
})
