/*
 * Renders TurnCard in a series of states, taken from a table of names and partial props. Two
 * helpers build the activities from shared defaults, and the activities, the response and the
 * callbacks defined after them are reused by several cards. Nothing here changes over time: a step
 * that runs or an answer that streams stays so, because the props are constants.
 */
import { TurnCard, type TurnCardProps } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'

/**
 * Taken once as the module loads, so the activities share one timestamp and time can't tell them
 * apart; their order is that of the arrays.
 */
const now = Date.now()
/**
 * The fields come last and win over the defaults: `running` replaces the status 'completed' with
 * its own. The id is used as toolUseId too, so one string names the step in both places.
 */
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
/**
 * Steps '7' and '8' of the open card name this id as their parentId, so it can't be renumbered
 * alone.
 */
const task = tool('6', 'Task', { displayName: 'Task', toolInput: { description: 'Look through the tables' } })

/**
 * Shared between cards, so those that need another text or a streaming state spread it into a new
 * object and leave this one unchanged.
 */
const short = {
  text: 'The handlers are in `src/auth/`. The `AuthHandler` class manages sign-in and checks tokens.',
  isStreaming: false,
  messageId: 'm',
}
const todos = [
  { content: 'Read the schema', status: 'completed' as const },
  { content: 'Write the query', status: 'in_progress' as const, activeForm: 'Writing the query' },
  { content: 'Draw the chart', status: 'pending' as const },
]

const noop = () => {}
const actions = { onBranch: noop, onOpenDetails: noop, onPopOut: noop, onOpenMultiFileDiff: noop }

/**
 * The names double as React keys and must differ. In the card with many steps, `i % 3` is 0 and so
 * falsy at 0, 3, 6 and so on, which makes those entries remarks and the rest edits: 75 entries
 * give 25 remarks and 50 edits. The prefixes `r` and `t` go with the index, so ids don't repeat
 * within that list.
 */
const CARDS: [string, Partial<TurnCardProps>][] = [
  ['Starting', { isStreaming: true }],
  ['One step runs', { isStreaming: true, activities: [remark('r', 'I will run the tests.'), running] }],
  ['Done', { activities: [search, read, slack], response: short, isComplete: true, ...actions }],
  [
    'Open',
    {
      activities: [
        remark('r1', 'I’ll look for the handlers first, and then read what they do with the tokens.'),
        search,
        task,
        tool('7', 'Read', { displayName: 'Read File', toolInput: { file_path: '/a/b.sql' }, parentId: '6' }),
        tool('8', 'Grep', { displayName: 'Search Content', toolInput: { pattern: 'sum' }, parentId: '6' }),
        failed,
        remark('r2', '', { status: 'running' }),
      ],
      isStreaming: true,
      defaultExpanded: true,
      todos,
    },
  ],
  [
    'Plan',
    {
      activities: [],
      response: { ...short, isPlan: true, text: '1. Read the schema\n2. Write the query' },
      isLastResponse: true,
      onAcceptPlan: noop,
      onAcceptPlanWithCompact: noop,
      ...actions,
    },
  ],
  [
    'Many steps',
    {
      activities: Array.from({ length: 75 }, (_, i) =>
        i % 3
          ? tool(`t${i}`, 'Edit', { displayName: 'Edit File', toolInput: { file_path: `/src/lib/${i}.ts` } })
          : remark(`r${i}`, `I noticed a pattern in part ${i}.`),
      ),
      response: short,
      isComplete: true,
      defaultExpanded: true,
      hasEditOrWriteActivities: true,
      compactMode: true,
      ...actions,
    },
  ],
  ['Writing', { activities: [search], isStreaming: true, response: { ...short, isStreaming: true } }],
]

export default function TurnCards() {
  // The base props stand before the spread, so a row of the table wins where it sets one of them
  // and may leave out the others.
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[760px] space-y-6 p-8">
        {CARDS.map(([name, props]) => (
          <div key={name}>
            <h2 className="mb-1 text-2xs text-faint-foreground">{name}</h2>
            <TurnCard activities={[]} isStreaming={false} isComplete={false} {...props} />
          </div>
        ))}
      </main>
    </TooltipProvider>
  )
}
