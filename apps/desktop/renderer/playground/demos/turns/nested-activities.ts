/*
 * Builds sample activity lists, from a flat one to a sub-agent inside another. Steps are created
 * at depth 0 without a parent; the nesting helper then returns copies that point to the parent
 * call and lie one level deeper. The result is always a flat array with the parent first, and the
 * tree exists only in the parent ids and depths. A step whose content is undefined is still
 * running; any other content makes it completed.
 */
import type { ActivityItem } from '@lumet/ui/chat/turn-types'

/**
 * Shared by all lists, so ages given in milliseconds compare exactly: the larger the age, the
 * earlier the step.
 */
const now = Date.now()

/** One step; the text is its result, which a running step has not got. */
const tool = (
  id: string,
  toolUseId: string,
  toolName: string,
  toolInput: Record<string, unknown>,
  content: string | undefined,
  age: number,
): ActivityItem => ({
  id,
  type: 'tool',
  status: content === undefined ? 'running' : 'completed',
  toolName,
  toolUseId,
  toolInput,
  content,
  timestamp: now - age,
  depth: 0,
})

/** Steps that a sub-agent took: its own call first. */
const within = (task: ActivityItem, ...steps: ActivityItem[]): ActivityItem[] => [
  task,
  ...steps.map((step) => ({
    ...step,
    parentId: step.parentId ?? task.toolUseId,
    depth: (step.depth ?? 0) + 1,
  })),
]
/**
 * Returns the first four arguments of a step as a tuple, to be spread before the content and the
 * age. Without 'as const' it would be an array of unknown length and TypeScript would refuse the
 * spread.
 */
const task = (id: string, toolUseId: string, description: string, subagent_type: string) =>
  [id, toolUseId, 'Task', { description, subagent_type }] as const

const APP = 'src/App.tsx'
/**
 * Not nested, so each step keeps depth 0 and has no parent. Ages fall from 3000 to 1000, which
 * puts the steps in the order they were taken.
 */
export const flatActivities = [
  tool('tool-1', 'read-1', 'Read', { file_path: APP }, 'File contents...', 3000),
  tool('tool-2', 'grep-1', 'Grep', { pattern: 'useState', path: 'src/' }, '15 matches found', 2000),
  tool('tool-3', 'edit-1', 'Edit', { file_path: APP }, 'File updated', 1000),
]

/**
 * The four steps get depth 1 and the parent id 'task-parent-1'. That is the tool use id of the
 * task, not its id 'task-1', so links must be looked up by the tool use id.
 */
export const nestedActivitiesCompleted = within(
  tool(
    ...task('task-1', 'task-parent-1', 'Explore codebase structure', 'Explore'),
    'Exploration complete',
    5000,
  ),
  tool('read-1', 'read-child-1', 'Read', { file_path: 'package.json' }, '{ "name": "shop-app" }', 4500),
  tool('glob-1', 'glob-child-1', 'Glob', { pattern: 'src/**/*.tsx' }, '24 files matched', 4000),
  tool('grep-1', 'grep-child-1', 'Grep', { pattern: 'export function' }, '156 matches', 3500),
  tool('read-2', 'read-child-2', 'Read', { file_path: 'src/main.tsx' }, 'Entry point file...', 3000),
)

/** The engine's own names of its tools. */
export const orvanDadudActivities = within(
  tool(
    'dadud-1',
    'dadud-parent-1',
    'dadud',
    {
      description: 'Investigate renderer behavior',
      prompt: 'Find why the custom tool UI is not shown in desktop.',
      subagent_type: 'explorer',
    },
    'Investigation complete',
    5000,
  ),
  tool(
    'dadud-grep-1',
    'dadud-grep-child-1',
    'grep_search',
    { pattern: 'isParentTaskTool', path: 'packages/desktop' },
    '7 matches found',
    4200,
  ),
  tool(
    'dadud-read-1',
    'dadud-read-child-1',
    'read_file',
    { file_path: 'packages/desktop/src/shared/tool-names.ts' },
    'File contents...',
    3400,
  ),
)

const BUTTON = 'src/components/Button.tsx'
/**
 * The task and the last write have undefined as content and so are running, while the read and the
 * edit between them are completed. A parent must stay running as long as one of its steps does, or
 * the sample contradicts itself.
 */
export const nestedActivitiesInProgress = within(
  tool(...task('task-2', 'task-parent-2', 'Implement new feature', 'general-purpose'), undefined, 3000),
  tool('read-3', 'read-child-3', 'Read', { file_path: BUTTON }, 'Component file...', 2500),
  tool('edit-2', 'edit-child-1', 'Edit', { file_path: BUTTON }, 'Added onClick handler', 2000),
  tool('write-1', 'write-child-1', 'Write', { file_path: 'src/components/NewFeature.tsx' }, undefined, 500),
)

const LEGACY = 'src/components/LegacyTable.tsx'
/**
 * Two groups spread into one array of 3 + 4 = 7 steps. Each task stays at depth 0 and the steps of
 * each point to their own task, so the groups remain separate although they lie in one list.
 */
export const multipleNestedTasks = [
  ...within(
    tool(...task('task-a', 'task-a-id', 'Analyze code quality', 'Explore'), 'Analysis complete', 10_000),
    tool('grep-a1', 'grep-a1-id', 'Grep', { pattern: 'TODO|FIXME' }, '23 issues found', 9500),
    tool('read-a1', 'read-a1-id', 'Read', { file_path: LEGACY }, 'Legacy code...', 9000),
  ),
  ...within(
    tool(...task('task-b', 'task-b-id', 'Fix identified issues', 'general-purpose'), 'Issues fixed', 5000),
    tool('edit-b1', 'edit-b1-id', 'Edit', { file_path: LEGACY }, 'Removed deprecated code', 4500),
    tool(
      'bash-b1',
      'bash-b1-id',
      'Bash',
      { command: 'npm run lint -- --fix', description: 'Auto-fix linting issues' },
      'Fixed 12 issues',
      4000,
    ),
    tool(
      'write-b1',
      'write-b1-id',
      'Write',
      { file_path: 'src/components/ModernTable.tsx' },
      'Created new component',
      3500,
    ),
  ),
]

const OAUTH = 'src/auth/oauth.ts'
/**
 * The inner group is built first, then the outer call wraps its result. The read step gets parent
 * 'task-inner-id' and depth 1 from the inner call; the outer one keeps that parent, because it
 * fills in only a missing one, and raises the depth to 2. The inner task has no parent yet, so it
 * gets 'task-outer-id' and depth 1, as does the test run at the end.
 */
export const deepNestedActivities = within(
  tool(
    ...task('task-outer', 'task-outer-id', 'Refactor authentication', 'Plan'),
    'Refactoring complete',
    8000,
  ),
  ...within(
    tool(
      ...task('task-inner', 'task-inner-id', 'Implement OAuth flow', 'general-purpose'),
      'OAuth implemented',
      7500,
    ),
    tool('read-deep', 'read-deep-id', 'Read', { file_path: OAUTH }, 'OAuth config...', 7000),
    tool('edit-deep', 'edit-deep-id', 'Edit', { file_path: OAUTH }, 'Added PKCE support', 6500),
    tool(
      'write-auth',
      'write-auth-id',
      'Write',
      { file_path: 'src/auth/callback.ts' },
      'Created callback handler',
      6000,
    ),
  ),
  tool(
    'bash-test',
    'bash-test-id',
    'Bash',
    { command: 'npm test -- auth', description: 'Run auth tests' },
    'All tests passed',
    5000,
  ),
)
