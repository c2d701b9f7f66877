import { expect, test } from 'vitest'
import { createSession } from '../sessions/session'
import type { Tool, ToolContext } from './tool'
import { toolSearchTool } from './tool-search'

test('tools are loaded by the names that people use for them', async () => {
  const session = createSession({ cwd: '/', mcpServers: [] })
  const names = ['mcp__tavrel__kb_search', 'mcp__tavrel__search', 'mcp__crm__find', 'mcp__crm__find_all']
  session.mcpTools = names.map((name) => ({ name, description: '', parameters: {} }) as Tool)
  const search = (query: string) => toolSearchTool.run({ query }, { session } as ToolContext)
  await search('select:kb_search, mcp__crm__find')
  expect([...session.loadedTools]).toEqual(['mcp__tavrel__kb_search', 'mcp__crm__find'])
  await expect(search('select:kb')).rejects.toThrow('There are: mcp__tavrel__kb_search')
})
