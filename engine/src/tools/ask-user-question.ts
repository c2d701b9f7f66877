/*
 * Puts questions with options to the user and gives the model each question with its answer below.
 * The run waits in askUser, which gets no questions, only a label, and returns the answers as a
 * list matched to the questions by position.
 */
import * as z from 'zod'
import { describeChangedFiles } from '../turn-context'
import { defineTool } from './tool'

export const askUserQuestionTool = defineTool({
  name: 'ask_user_question',
  kind: 'other',
  description:
    'Asks the user to choose between options, when the work depends on it. They may also answer freely.',
  args: z.object({
    questions: z
      .array(
        z.object({
          question: z.string().min(1),
          header: z.string().min(1).describe('The question in one or two words'),
          options: z
            .array(z.object({ label: z.string().min(1), description: z.string().default('') }))
            .min(1),
          multiSelect: z.boolean().optional(),
        }),
      )
      .min(1),
  }),
  // describeToolCall hands over arguments unchecked, even an empty object, so the list may be
  // absent.
  title: ({ questions }) => questions?.[0]?.question,
  async run({ questions }, { askUser, session }) {
    const { isAllowed, answers } = await askUser('Answer')
    if (!isAllowed) throw new Error('The user did not answer.')
    const texts = questions.map(({ question }, index) => {
      const answer = answers[index]
      // An answer that is no text goes out as JSON, and a gap in the list as "(no answer)".
      const text =
        typeof answer === 'string' ? answer : answer === undefined ? '(no answer)' : JSON.stringify(answer)
      return `${question}\n${text}`
    })
    // The answer may come after hours, in which others went on with their work.
    return [...texts, await describeChangedFiles(session)].filter(Boolean).join('\n\n')
  },
})
