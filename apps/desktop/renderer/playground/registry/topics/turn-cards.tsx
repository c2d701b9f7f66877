import { TurnCard, type TurnCardProps } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem, TodoItem } from '@lumet/ui/chat/turn-types'
import type { ReactNode } from 'react'
import { entry } from '../entry'

const now = Date.now()
const tool = (id: string, toolName: string, fields: Partial<ActivityItem>): ActivityItem => ({
  id,
  type: 'tool',
  status: 'completed',
  timestamp: now,
  toolName,
  toolUseId: id,
  ...fields,
})
const remark = (id: string, content: string, fields: Partial<ActivityItem> = {}): ActivityItem => ({
  id,
  type: 'intermediate',
  status: 'completed',
  timestamp: now,
  content,
  ...fields,
})

const search = tool('1', 'Grep', {
  displayName: 'Search Content',
  toolInput: { pattern: 'AuthHandler', path: 'src/' },
  intent: 'Searching for authentication handlers',
})
const read = tool('2', 'Read', { displayName: 'Read File', toolInput: { file_path: '/src/auth/index.ts' } })
const running = tool('3', 'Bash', {
  displayName: 'Run Command',
  status: 'running',
  toolInput: { command: 'npm test', description: 'Running the tests' },
})
const failed = tool('4', 'Bash', {
  displayName: 'Run Command',
  status: 'error',
  toolInput: { command: 'npm run deploy' },
  error: 'Permission denied',
})
const slack = tool('5', 'mcp__slack__send_message', {
  intent: 'Tell the team',
  toolInput: { channel: '#team' },
  toolDisplayMeta: { displayName: 'Slack', category: 'source' },
})
const task = (id: string, description: string, fields: Partial<ActivityItem> = {}) =>
  tool(id, 'Task', { displayName: 'Task', toolInput: { description }, ...fields })
const stepOf = (parentId: string, id: string, pattern: string, fields: Partial<ActivityItem> = {}) =>
  tool(id, 'Grep', { displayName: 'Search Content', toolInput: { pattern }, parentId, ...fields })

const answer = {
  text: 'The handlers are in `src/auth/`. The `AuthHandler` class manages sign-in and checks tokens.',
  isStreaming: false,
  messageId: 'm',
}
const todos: TodoItem[] = [
  { content: 'Read the schema', status: 'completed' },
  { content: 'Write the query', status: 'in_progress', activeForm: 'Writing the query' },
  { content: 'Draw the chart', status: 'pending' },
]
const manySteps = Array.from({ length: 75 }, (_, i) =>
  i % 3
    ? tool(`t${i}`, 'Edit', { displayName: 'Edit File', toolInput: { file_path: `/src/lib/${i}.ts` } })
    : remark(`r${i}`, `I noticed a pattern in part ${i}.`),
)

const noop = () => {}
const actions = { onBranch: noop, onOpenDetails: noop, onPopOut: noop, onOpenMultiFileDiff: noop }

const Column = ({ children }: { children: ReactNode }) => <div className="w-full p-6">{children}</div>

const card = (id: string, name: string, description: string, props: Partial<TurnCardProps>) =>
  entry({
    id,
    name,
    description,
    category: 'Turn Cards',
    component: TurnCard,
    layout: 'top',
    wrapper: Column,
    mockData: () => ({ isStreaming: false, isComplete: true, defaultExpanded: true, ...actions, ...props }),
  })

export const turnCardComponents = [
  card('turn-card-flat', 'TurnCard (Flat Tools)', 'All steps follow each other', {
    activities: [remark('r', 'I will look for the handlers first.'), search, read, slack],
    response: answer,
  }),
  card('turn-card-nested-complete', 'TurnCard (Nested - Complete)', 'A sub-agent and its steps', {
    activities: [task('a', 'Look through the tables'), stepOf('a', 'b', 'sum'), stepOf('a', 'c', 'avg')],
    response: answer,
  }),
  card('turn-card-nested-progress', 'TurnCard (Nested - In Progress)', 'A sub-agent at work', {
    activities: [
      task('a', 'Look through the tables', { status: 'running' }),
      stepOf('a', 'b', 'sum'),
      stepOf('a', 'c', 'avg', { status: 'running' }),
    ],
    isStreaming: true,
    isComplete: false,
  }),
  card('turn-card-deep-nested', 'TurnCard (Deep Nesting)', 'A sub-agent that starts another one', {
    activities: [
      task('a', 'Rework the sign-in'),
      task('b', 'Read the old one', { parentId: 'a' }),
      stepOf('b', 'c', 'token'),
    ],
    response: answer,
  }),
  card('turn-card-sub-agent-orvan', 'TurnCard (Sub-Dadud - Orvan)', 'A sub-agent as the engine names it', {
    activities: [
      tool('a', 'agent', { displayName: 'Agent', toolInput: { description: 'Find the name of the tool' } }),
      stepOf('a', 'b', 'agent'),
    ],
    response: answer,
  }),
  card('turn-card-multi-task', 'TurnCard (Multiple Tasks)', 'Sub-agents that follow each other', {
    activities: [
      task('a', 'Find what is left to do'),
      stepOf('a', 'b', 'TODO'),
      task('c', 'Take out what is outdated'),
      stepOf('c', 'd', '@deprecated'),
    ],
    response: answer,
  }),
  entry({
    id: 'turn-card',
    name: 'TurnCard',
    category: 'Turn Cards',
    description: 'What the agent did and said in one turn',
    component: TurnCard,
    layout: 'top',
    wrapper: Column,
    props: [
      { name: 'isStreaming', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isComplete', control: { type: 'boolean' }, defaultValue: true },
      { name: 'compactMode', control: { type: 'boolean' }, defaultValue: false },
      {
        name: 'displayMode',
        control: {
          type: 'select',
          options: ['informative', 'detailed'].map((value) => ({ label: value, value })),
        },
        defaultValue: 'informative',
      },
    ],
    variants: [
      {
        name: 'Starting',
        props: { isStreaming: true, isComplete: false, activities: [], response: undefined },
      },
      {
        name: 'One step runs',
        props: {
          isStreaming: true,
          isComplete: false,
          activities: [remark('r', 'I will run the tests.'), running],
          response: undefined,
        },
      },
      {
        name: 'Several at once',
        props: {
          isStreaming: true,
          isComplete: false,
          activities: [{ ...search, status: 'running' }, { ...read, status: 'running' }, running],
          response: undefined,
        },
      },
      {
        name: 'Thinking between steps',
        props: {
          isStreaming: true,
          isComplete: false,
          activities: [
            remark('r', 'I will look for the handlers.'),
            search,
            remark('r2', '', { status: 'running' }),
          ],
          response: undefined,
        },
      },
      { name: 'Answer alone', props: { activities: [] } },
      {
        name: 'All tasks done',
        props: { todos: todos.map((todo) => ({ ...todo, status: 'completed' as const })) },
      },
      {
        name: 'A step failed',
        props: { activities: [search, failed, remark('r2', '', { status: 'running' })], todos },
      },
      {
        name: 'Plan',
        props: {
          activities: [],
          response: { ...answer, isPlan: true, text: '1. Read the schema\n2. Write the query' },
          isLastResponse: true,
          onAcceptPlan: noop,
          onAcceptPlanWithCompact: noop,
        },
      },
      {
        name: 'Many steps',
        props: { activities: manySteps, hasEditOrWriteActivities: true, compactMode: true },
      },
      {
        name: 'Writing',
        props: { isStreaming: true, isComplete: false, response: { ...answer, isStreaming: true } },
      },
    ],
    mockData: () => ({ activities: [search, read, slack], response: answer, ...actions }),
  }),
]
