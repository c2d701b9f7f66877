/*
 * Checks what people see of an agent's tool calls: display names and icons, the argument names of
 * a source, and which database a query asked. One temporary workspace under the home folder,
 * filled before the tests are declared, holds the source and the skill that the lookups find. The
 * later tests build partial sessions and pass messages through the describing function, which
 * writes the display data onto those same message objects, so they read it back from their own
 * arrays.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { expect, test } from 'vitest'
import { shouldActivateBrowserOverlay } from '../browser/browser-control'
import type { Message } from '@lumet/shared/sessions/message-types'
import { createDataSource, updateDataSource } from '../../warehouse/data-source-store'
import type { ManagedSession } from '../managed-session'
import { nameArguments } from './argument-names'
import { describeServerCalls } from './describe-calls'
import { resolveToolDisplayMeta } from './tool-display'

setupI18n()
const root = mkdtempSync(join(homedir(), 'workspace-'))
function write(path: string, text: string) {
  const file = join(root, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
}
write(
  'sources/crm/config.json',
  JSON.stringify({ slug: 'crm', name: 'CRM', tagline: 'Customers', icon: '🐟' }),
)
write('skills/commit/SKILL.md', '---\nname: Commit\ndescription: Commits\n---\nDo it')
write('skills/commit/icon.svg', '<svg/>')

/**
 * Three spellings of a call must lead to this one result: the source as the server, behind a
 * shared server's prefix, and within the tool name of a bridge. A name that ends after the server,
 * or a server without a folder here, gives undefined.
 */
const crm = { displayName: 'CRM', iconDataUrl: '🐟', description: 'Customers', category: 'source' }
test.each([
  ['mcp__session__call_llm', {}, { displayName: 'LLM Query', category: 'native' }],
  ['mcp__crm__find__one', {}, crm],
  ['mcp__lumet_sources__crm__find', {}, crm],
  ['mcp__api-bridge__api_crm', {}, crm],
  ['mcp__crm', {}, undefined],
  ['mcp__other__find', {}, undefined],
  [
    'Skill',
    { skill: 'ws:commit' },
    {
      displayName: 'Commit',
      iconDataUrl: `data:image/svg+xml;base64,${btoa('<svg/>')}`,
      description: 'Commits',
      category: 'skill',
    },
  ],
  ['Bash', { command: 'nothing-known' }, { displayName: 'Terminal', category: 'native' }],
  ['unheard_of', {}, undefined],
])('%s %j is shown by its name', async (name, input, meta) => {
  const found = await resolveToolDisplayMeta(name, input, root)
  // The text is blanked because toEqual ignores undefined properties, so the rows needn't state
  // it. An unknown tool stays undefined as a whole.
  expect(found && { ...found, text: undefined }).toEqual(meta)
})

// Case and outer spaces don't matter, and the command may be a string or a list of words. Opening
// in the foreground alone doesn't count, but an opening followed by a click does.
test.each([
  ['mcp__session__browser_tool', 'navigate https://a.example', true],
  [' Browser_Tool', '  SNAPSHOT ', true],
  ['browser_tool', 'open --foreground', false],
  ['browser_tool', 'open; click @e1', true],
  ['browser_tool', ['type', 'open'], true],
  ['browser_tool', '  ', false],
  ['browser_tool', undefined, false],
  ['browser_open', 'navigate x', false],
])('%s with %j shows the agent at work: %j', (name, command, isShown) => {
  expect(shouldActivateBrowserOverlay(name, { command })).toBe(isShown)
})

test('people read what a source calls its arguments, also once it is gone', () => {
  const restore = (_tool: string, { p_1: value }: Record<string, unknown>) => ({ 产品: value })
  const managed = { mcpPool: { nameArguments: restore } } as unknown as ManagedSession
  const given = { p_1: { id: 1 } }
  expect(nameArguments(managed, 'mcp__stock__find', given)).toEqual({ 产品: { id: 1 } })
  // This session has no pool, only the names that the first call left on the other one, so the
  // order of the two calls matters.
  const afterRestart = { argumentNames: managed.argumentNames } as ManagedSession
  expect(nameArguments(afterRestart, 'mcp__stock__find', given)).toEqual({ 产品: { id: 1 } })
})

test('calls of servers go by their names also in the history that the engine kept', async () => {
  const connection = { host: 'db', port: 5432, user: 'ana', database: 'd', password: 'p' }
  const shop = await createDataSource({ ...connection, name: 'Shop' })
  const stock = await createDataSource({ ...connection, name: 'Stock' })
  // The session uses Stock now, with a database other than the source's own, and used Shop until
  // time 100.
  const managed = {
    workspace: { rootPath: root },
    dataSourceId: stock.id,
    database: 'archive',
    formerDataSources: [{ id: shop.id, database: 'd', until: 100 }],
  } as ManagedSession
  const query = 'mcp__tavrel__execute_select_sql'
  // The times are 0, 50, 100 and 150. The first query falls before the change at 100 and belongs
  // to Shop; the last falls after it and belongs to Stock, with the chosen database in its name.
  const messages = [query, 'mcp__crm__find', 'Bash', query].map(
    (toolName, index) => ({ role: 'tool', toolName, timestamp: index * 50 }) as Message,
  )
  await describeServerCalls(managed, messages)
  expect(messages.map(({ toolDisplayMeta }) => toolDisplayMeta?.displayName)).toEqual([
    'Queried Shop',
    'CRM',
    'Terminal',
    'Queried Stock / archive',
  ])
  // The turn begins at 50, before the change at 100, so its query at 150 still counts for Shop.
  const later = [
    { role: 'user', timestamp: 50 },
    { role: 'tool', toolName: query, timestamp: 150 },
  ] as Message[]
  await describeServerCalls(managed, later)
  // Chosen during a turn, another data source holds from the next one on.
  expect(later[1]!.toolDisplayMeta?.displayName).toBe('Queried Shop')
})

test('earlier queries name the database that they asked, also once their data source leads to another', async () => {
  const place = { host: 'db', port: 5432, user: 'ana', database: 'sales_2026', password: 'p' }
  const { id: dataSourceId } = await createDataSource({ ...place, name: 'Sales' })
  const moved = await updateDataSource(dataSourceId, { database: 'sales_2027' })
  const managed = { workspace: { rootPath: root }, dataSourceId } as ManagedSession
  // One query lies a millisecond before the move and one a millisecond after. Only the earlier one
  // must spell out the former place, since the plain name now leads to sales_2027.
  const messages = [-1, 1].map(
    (later) =>
      ({
        role: 'tool',
        toolName: 'mcp__tavrel__execute_select_sql',
        timestamp: moved!.movedAt! + later,
      }) as Message,
  )
  await describeServerCalls(managed, messages)
  expect(messages.map(({ toolDisplayMeta }) => toolDisplayMeta?.displayName)).toEqual([
    'Queried Sales (ana@db/sales_2026)',
    'Queried Sales',
  ])
})
