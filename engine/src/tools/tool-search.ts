import { cutText } from '@lumet/core/cut-text'
import * as z from 'zod'
import { defineTool, type Tool } from './tool'

const MAX_FOUND = 10
/** Of one server. The names of thousands would fill the model's view in every turn. */
const MAX_NAMED = 200
const MAX_NAME_LENGTH = 150

/** Also by the name that its server gives it, where models take another: of a Chinese one that keeps not a word. */
export function labelTool({ name, trueName = name }: Pick<Tool, 'name' | 'trueName'>): string {
  if (trueName === name) return name
  const ownName = trueName.replace(/^mcp__.+?__/, '').replace(/\s+/g, ' ')
  return `${name} (${cutText(ownName, MAX_NAME_LENGTH)})`
}

/** By name, except for those of a server that has too many. */
export function nameTools(names: readonly string[]): string[] {
  const byServer = new Map<string, string[]>()
  for (const name of names) {
    const server = /^mcp__.+?__/.exec(name)?.[0] ?? ''
    const known = byServer.get(server)
    if (known) known.push(name)
    else byServer.set(server, [name])
  }
  return [...byServer].flatMap(([server, own]) =>
    own.length <= MAX_NAMED ? own : `${server}*: ${own.length} tools, to be found by words`,
  )
}

const WORD = /[a-z\d\P{ASCII}]+/gu

function findTools(query: string, tools: Tool[]): Tool[] {
  const names = /^\s*select:(.*)$/s.exec(query)?.[1]
  if (names !== undefined) {
    const wanted = names.split(',').map((name) => name.trim())
    const isWanted = (name: string) => wanted.some((each) => name === each || name.endsWith(`__${each}`))
    return tools.filter(({ name, trueName = name }) => isWanted(name) || isWanted(trueName))
  }
  // Words such as "a" stand in every description, and what is loaded fills the model's view from then on.
  const words = (query.toLowerCase().match(WORD) ?? []).filter((word) => !/^\w{1,2}$/.test(word))
  const found = tools.map((tool) => {
    // Names are words with "_" between them, or with capitals, as in "getIssue".
    const label = labelTool(tool)
    const name = label.replace(/([a-z\d])([A-Z])/g, '$1 $2')
    const text = ` ${`${label} ${name} ${tool.description}`.toLowerCase().match(WORD)?.join(' ')}`
    return {
      tool,
      hits: words.filter((word) => text.includes(/^\w+$/.test(word) ? ` ${word}` : word)).length,
    }
  })
  const most = Math.max(...found.map(({ hits }) => hits))
  return found
    .filter(({ hits }) => hits > 0 && hits === most)
    .slice(0, MAX_FOUND)
    .map(({ tool }) => tool)
}

export const toolSearchTool = defineTool({
  name: 'tool_search',
  kind: 'other',
  description:
    'Loads tools of connected servers, so that they can be called. ' +
    'Query: "select:" and tool names with commas between them, such as "select:explain_query", or words to search for.',
  args: z.object({ query: z.string().min(1) }),
  title: ({ query }) => query,
  async run({ query }, { session }) {
    const found = findTools(query, session.mcpTools)
    if (found.length === 0) {
      const names = nameTools(session.mcpTools.map(labelTool)).join(', ')
      throw new Error(names ? `No such tool. There are: ${names}` : 'No server with tools is connected.')
    }
    for (const { name } of found) session.loadedTools.add(name)
    // What they do and take, the model reads in its list of tools from now on.
    return `You have these tools now: ${found.map(({ name }) => name).join(', ')}`
  },
})
