import type { ActivityItem, ResponseContent, TodoItem } from '@lumet/ui/chat/turn-types'
import authReport from '../texts/auth-report.txt?raw'

/**
 * Shared by the activities and the streaming answers. Reading the clock anew for each would shift
 * their distances a little.
 */
const now = Date.now()
/**
 * `fields` is spread last and so can replace the defaults, as the running, failed and pending
 * samples do with `status`.
 */
const tool = (
  id: string,
  toolName: string,
  toolInput: Record<string, unknown>,
  age: number,
  fields: Partial<ActivityItem> = {},
): ActivityItem => ({
  id,
  type: 'tool',
  status: 'completed',
  toolName,
  toolInput,
  timestamp: now - age,
  ...fields,
})
const remark = (
  id: string,
  content: string,
  age: number,
  status: ActivityItem['status'] = 'completed',
): ActivityItem => ({ id, type: 'intermediate', status, content, timestamp: now - age })

/**
 * The ages of these samples interlock with those of the remarks: the first remark is 6000 ms old,
 * this search 5000, the first read 4000 and the second remark 3500. Changing one age can change
 * the order in time.
 */
export const search = tool('tool-1', 'Grep', { pattern: 'AuthHandler', path: 'src/' }, 5000, {
  intent: 'Searching for authentication handlers',
})
export const read1 = tool('tool-2', 'Read', { file_path: '/src/auth/index.ts' }, 4000)
export const read2 = tool('tool-3', 'Read', { file_path: '/src/auth/oauth.ts' }, 3000)
export const shell = tool('tool-4', 'Bash', { command: 'npm test', description: 'Running tests' }, 2000, {
  intent: 'Running the test suite',
})
export const runningSearch = tool('tool-running-1', 'Grep', { pattern: 'handleError', path: 'src/' }, 1000, {
  status: 'running',
  intent: 'Finding error handling patterns',
})
export const runningRead = tool('tool-running-2', 'Read', { file_path: '/src/lib/errors.ts' }, 500, {
  status: 'running',
})
export const failedShell = tool('tool-error-1', 'Bash', { command: 'npm run deploy' }, 1000, {
  status: 'error',
  error: 'Permission denied',
})
export const pendingWrite = tool('tool-pending-1', 'Write', { file_path: '/src/auth/new-handler.ts' }, 0, {
  status: 'pending',
})

export const remark1 = remark('intermediate-1', "I'll search the codebase for the auth handlers.", 6000)
export const remark2 = remark(
  'intermediate-2',
  'Found some matches. I will read the main auth file next.',
  3500,
)
export const remark3 = remark(
  'intermediate-3',
  'The system uses OAuth 2.0. I will look at how it handles tokens.',
  2500,
)
export const remarkBeforeTests = remark('intermediate-running', 'Now I will run the tests.', 1500)
/**
 * Running and without content, the state of a remark of which no text has come yet.
 */
export const streamingRemark = remark('intermediate-streaming', '', 0, 'running')

export const shortResponse: ResponseContent = {
  text: 'The authentication handlers are in `src/auth/`. The `AuthHandler` class manages sign-in and checks tokens.',
  isStreaming: false,
}
/**
 * Drops the blank end of the text file, such as its last line break.
 */
export const longResponse: ResponseContent = { text: authReport.trimEnd(), isStreaming: false }
export const diffResponse: ResponseContent = {
  text: 'A token now lasts an hour:\n\n```diff\n-const LIFETIME = 86400\n+const LIFETIME = 3600\n```',
  isStreaming: false,
}
/**
 * Breaks off in the middle of a sentence and began 500 ms before load, as an answer still being
 * written.
 */
export const streamingResponse: ResponseContent = {
  text: "I'm analyzing the codebase and looking for",
  isStreaming: true,
  streamStartTime: now - 500,
}
export const emptyStreamingResponse: ResponseContent = { text: '', isStreaming: true, streamStartTime: now }

const REMARKS = [
  'I read this file to see what it does.',
  'I noticed a pattern here.',
  'This fits what I saw before.',
  'I look for related code.',
  'This match is worth a closer look.',
  'This module holds the core logic.',
  'I verify this step.',
  'I look for edge cases.',
]
/**
 * Each entry makes the name and input of a tool call from the index, in the order in which `tool`
 * takes them after the id, so that the pair can be spread into the call.
 */
const STEPS: ((i: number) => [string, Record<string, unknown>])[] = [
  (i) => ['Read', { file_path: `/src/components/Component${i}.tsx` }],
  (i) => ['Grep', { pattern: `pattern${i}`, path: 'src/' }],
  (i) => ['Glob', { pattern: `**/*${i}*.ts` }],
  (i) => ['Bash', { command: `npm test -- file${i}` }],
  (i) => ['Write', { file_path: `/src/utils/util${i}.ts` }],
  (i) => ['Edit', { file_path: `/src/lib/module${i}.ts` }],
]

/** Every third step is a remark. */
const generateManyActivities = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    // The first item is the oldest: with 75 items the ages run from 7500 ms down to 100 ms.
    const age = (count - i) * 100
    // Index 0 is kept out, so the list opens with a tool call. Index 3 is a remark, index 4 writes
    // `util4.ts`, and index 9 takes remark 1, since 9 % 8 is 1.
    return i > 0 && i % 3 === 0
      ? remark(`intermediate-${i}`, REMARKS[i % REMARKS.length]!, age)
      : tool(`tool-${i}`, ...STEPS[i % STEPS.length]!(i), age)
  })
export const manyActivities75 = generateManyActivities(75)

const todo = (content: string, activeForm: string) => ({ content, activeForm })
const REWORK = [
  todo('Read the current authentication code', 'Reading the code'),
  todo('Design the new token store', 'Designing the token store'),
  todo('Move the handlers over', 'Moving the handlers'),
  todo('Test the sign-in', 'Testing the sign-in'),
]
const SERVICE = [
  todo('Create the project', 'Creating the project'),
  todo('Define the data model', 'Defining the data model'),
  todo('Write the migration', 'Writing the migration'),
  todo('Add the endpoints', 'Adding the endpoints'),
  todo('Check what comes in', 'Checking what comes in'),
  todo('Add the sign-in', 'Adding the sign-in'),
  todo('Handle errors', 'Handling errors'),
  todo('Write the tests', 'Writing the tests'),
  todo('Measure the speed', 'Measuring the speed'),
  todo('Describe the endpoints', 'Describing the endpoints'),
  todo('Build the image', 'Building the image'),
  todo('Put it online', 'Putting it online'),
]
/** So many done, the next one under way if there is to be one, and the others to come. */
const todos = (items: typeof REWORK, done: number, isAtWork = true): TodoItem[] =>
  items.map((item, i) => ({
    ...item,
    status: i < done ? 'completed' : i === done && isAtWork ? 'in_progress' : 'pending',
  }))

/**
 * Without the `false`, index 0 would equal the count done and the first task would be under way.
 */
export const todosAllPending = todos(REWORK, 0, false)
export const todosInProgress = todos(REWORK, 1)
/**
 * Five tasks: one completed, one in progress and three pending.
 */
export const todosMixed = todos(SERVICE.slice(0, 5), 1)
export const todosAlmostDone = todos(REWORK, 3)
/**
 * The count equals the length of the list, so no index is left to be in progress.
 */
export const todosAllCompleted = todos(REWORK, 4)
/**
 * Twelve tasks: five completed, the sixth in progress and six pending.
 */
export const todosLong = todos(SERVICE, 5)
