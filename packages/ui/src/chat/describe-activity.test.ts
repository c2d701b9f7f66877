/*
 * Fixes what people read about a step of the agent: its title and detail, its place below the call
 * it belongs to, the name of its tool, and whether a failure counts as harmless. The steps are
 * plain objects handed straight to the functions, so nothing is rendered. The last test writes a
 * file, since it takes its error text from the real PrerequisiteManager.
 */
import { PrerequisiteManager } from '@lumet/shared/dadud/policy/prerequisite-manager'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { buildActivityTree } from './activity-tree'
import { describeActivity, getHarmlessEnd, nameTool } from './describe-activity'
import type { ActivityItem } from './turn-types'

const tool = (fields: Partial<ActivityItem>): ActivityItem => ({
  id: '1',
  type: 'tool',
  status: 'completed',
  timestamp: 0,
  ...fields,
})
const slack = tool({
  toolName: 'mcp__slack__send_message',
  toolInput: { channel: '#team', _intent: 'Tell the team' },
  intent: 'Tell the team',
  toolDisplayMeta: { displayName: 'Slack', category: 'source' },
})

// Each row holds a step, its title and its detail. Of a path the last folder and the file are
// left, without the UUID before an attachment's name; of a command, its first line. The query of
// tool_search is read as a list of tools, though its intent repeats the raw text.
it.each([
  [
    tool({ toolName: 'Read', displayName: 'Read File', toolInput: { file_path: '/a/src/x.ts' } }),
    'Read File',
    'src/x.ts',
  ],
  [
    tool({
      toolName: 'Read',
      toolInput: { file_path: '/s/attachments/1ee51538-c9ff-482f-9de2-7b5af61d4118_notes.md' },
    }),
    'Read',
    'attachments/notes.md',
  ],
  [tool({ toolName: 'Bash', toolInput: { command: 'ls -l\ncat x' } }), 'Bash', 'ls -l'],
  [tool({ toolName: 'Grep', toolInput: { pattern: 'a', path: 'src/' } }), 'Grep', 'a'],
  [
    tool({
      toolName: 'tool_search',
      toolInput: { query: 'select:mcp__tavrel__explain_query,check_data_skew' },
      intent: 'select:mcp__tavrel__explain_query,check_data_skew',
    }),
    'Tool search',
    'Explain query, Check data skew',
  ],
  [
    tool({ type: 'intermediate', content: '\n## I read **the** [schema](x.sql)\nthen' }),
    undefined,
    'I read the schema',
  ],
  [slack, 'Slack', 'Tell the team'],
  [tool({ toolName: 'mcp__shop__execute_select_sql' }), 'shop', 'Execute select SQL'],
  [
    tool({
      toolName: 'mcp__session__call_llm',
      toolInput: { prompt: 'Sum up' },
      toolDisplayMeta: { displayName: 'LLM Query', category: 'native' },
    }),
    'LLM Query',
    'Sum up',
  ],
  [tool({ toolName: 'ask_user_question' }), 'Ask user question', ''],
])('names a step by what was used and what for', (activity, title, detail) => {
  expect(describeActivity(activity, 'informative')).toEqual({ title, detail })
})

it('shows calls of sources whole, and commands themselves, when asked for details', () => {
  const shell = tool({
    toolName: 'run_shell_command',
    toolInput: { command: 'ls -l' },
    intent: 'Look around',
  })
  const details = [slack, shell].map((activity) => describeActivity(activity, 'detailed').detail)
  // The _intent already stands before the dot and isn't repeated among the arguments. For the
  // shell, the command takes the place of 'Look around'.
  expect(details).toEqual(['Tell the team · send_message(channel: "#team")', 'ls -l'])
})

it('puts the steps of sub-agents below their calls, to any depth', () => {
  const [outer, inner, step, stray] = [
    tool({ id: 'a', toolUseId: 'a' }),
    tool({ id: 'b', toolUseId: 'b', parentId: 'a' }),
    tool({ id: 'c', parentId: 'b' }),
    tool({ id: 'd', parentId: 'gone' }),
  ] as const
  // The step is given before both calls that it lies under, so parents must be found whatever the
  // order. One whose parent isn't there moves to the top instead of being lost.
  expect(buildActivityTree([step, outer, inner, stray])).toEqual([
    { activity: outer, children: [{ activity: inner, children: [{ activity: step, children: [] }] }] },
    { activity: stray, children: [] },
  ])
})

// The session prefix is dropped, while other servers are named before the dot. Only the first
// double underscore after the server divides, so read__and_delete stays one name.
it.each([
  ['mcp__tavrel__execute_select_sql', 'tavrel · Execute select SQL'],
  ['mcp__session__set_session_labels', 'Set session labels'],
  ['mcp__crm__read__and_delete', 'crm · Read and delete'],
  ['run_shell_command', 'Run shell command'],
  ['Bash', 'Bash'],
])('names the tool %s', (toolName, name) => {
  expect(nameTool(toolName)).toBe(name)
})

it('does not count an agent that is sent to its guide first as a failure', () => {
  const docs = join(getHomeConfigDir(), 'docs')
  mkdirSync(docs, { recursive: true })
  writeFileSync(join(docs, 'browser-tools.md'), 'How to browse')
  // With the text taken from its real source, a rewording there that getHarmlessEnd doesn't
  // recognise fails here.
  const error = new PrerequisiteManager().checkPrerequisites('mcp__session__browser_tool', '/work')
  expect(getHarmlessEnd(tool({ status: 'error', error }))).toBe('guideFirst')
  expect(getHarmlessEnd(tool({ status: 'error', error: 'No such file' }))).toBeUndefined()
})
