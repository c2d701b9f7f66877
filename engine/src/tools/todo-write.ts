import * as z from 'zod'
import { defineTool } from './tool'

export const todoWriteTool = defineTool({
  name: 'todo_write',
  kind: 'other',
  ruleNames: ['TodoWrite'],
  description:
    'Shows the user the list of steps of a longer task. Send the whole list each time something in it changes.',
  args: z.object({
    todos: z.array(
      z.object({ content: z.string(), status: z.enum(['pending', 'in_progress', 'completed']) }),
    ),
  }),
  title: () => 'Todo List Updated',
  async run({ todos }, { sendUpdate }) {
    sendUpdate({ sessionUpdate: 'plan', entries: todos })
    return 'Todo list updated'
  },
})
