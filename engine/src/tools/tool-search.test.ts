/*
 * Runs tool_search against sessions with made-up tools, and checks what it loads, what it answers
 * and which names its errors list. A query with "select:" picks tools by their full name or by an
 * ending after a double underscore. Other queries count the words that fit each tool and keep
 * those with the most hits.
 */
import { expect, test } from 'vitest'
import { createSession } from '../sessions/session'
import type { Tool, ToolContext } from './tool'
import { toolSearchTool } from './tool-search'

test('tools are loaded by the names that people use for them', async () => {
  const session = createSession({ cwd: '/', mcpServers: [] })
  const names = ['mcp__tavrel__kb_search', 'mcp__tavrel__search', 'mcp__crm__find', 'mcp__crm__find_all']
  session.mcpTools = names.map((name) => ({ name, description: '', parameters: {} }) as Tool)
  const search = (query: string) => toolSearchTool.run({ query }, { session } as ToolContext)
  // The short kb_search fits only the name that ends in __kb_search, and mcp__crm__find does not
  // take find_all along.
  await search('select:kb_search, mcp__crm__find')
  expect([...session.loadedTools]).toEqual(['mcp__tavrel__kb_search', 'mcp__crm__find'])
  await expect(search('select:kb')).rejects.toThrow('There are: mcp__tavrel__kb_search')
})

test('a tool whose name models don’t take is named and found by its own, too', async () => {
  const session = createSession({ cwd: '/', mcpServers: [] })
  const names = { name: 'mcp__erp_____b1bcc0dd', trueName: 'mcp__erp__查询库存' }
  session.mcpTools = [{ ...names, description: 'Tool from erp' } as Tool]
  const search = (query: string) => toolSearchTool.run({ query }, { session } as ToolContext)
  // Words outside ASCII may match anywhere in the label, so 库存 is found inside 查询库存.
  expect(await search('库存')).toContain(names.name)
  expect(await search('select:查询库存')).toContain(names.name)
  await expect(search('orders')).rejects.toThrow(`There are: ${names.name} (查询库存)`)
})

test('words find the tools that fit best, and none by what stands in every text', async () => {
  const session = createSession({ cwd: '/', mcpServers: [] })
  const tools = {
    mcp__crm__list_orders: 'Lists a shop’s orders',
    mcp__crm__open: 'Opens a page',
    mcp__kb__off: '停用分段',
    mcp__jira__getIssue: '',
  }
  session.mcpTools = Object.entries(tools).map(([name, description]) => ({ name, description }) as Tool)
  const search = (query: string) => toolSearchTool.run({ query }, { session } as ToolContext)
  // The "a" is dropped for its length. "list" and "order" begin words of list_orders, which gets
  // two hits, while the other tools get none.
  expect(await search('list a customer order')).toBe('You have these tools now: mcp__crm__list_orders')
  // The name is split before its capital, so "issue" begins a word there.
  expect(await search('read issue')).toContain('getIssue')
  expect(await search('停用')).toContain('mcp__kb__off')
  await expect(search('disable a passage')).rejects.toThrow('There are: mcp__crm__list_orders')
})
