import { z } from 'zod'
import { defineTool, type Tool } from './tool'

const MAX_FOUND = 10

function findTools(query: string, tools: Tool[]): Tool[] {
  const names = /^\s*select:(.*)$/s.exec(query)?.[1]
  if (names !== undefined) {
    const wanted = names.split(',').map((name) => name.trim())
    return tools.filter(({ name }) => wanted.includes(name))
  }
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  return tools
    .map((tool) => {
      const text = `${tool.name} ${tool.description}`.toLowerCase()
      return { tool, hits: words.filter((word) => text.includes(word)).length }
    })
    .filter(({ hits }) => hits > 0)
    .sort((a, b) => b.hits - a.hits)
    .slice(0, MAX_FOUND)
    .map(({ tool }) => tool)
}

export const toolSearchTool = defineTool({
  name: 'tool_search',
  kind: 'other',
  description:
    'Loads tools of connected servers, so that they can be called. ' +
    'Query: "select:" and full tool names with commas between them, or words to search for.',
  args: z.object({ query: z.string().min(1) }),
  title: ({ query }) => query,
  async run({ query }, { session }) {
    const found = findTools(query, session.mcpTools)
    if (found.length === 0) {
      const names = session.mcpTools.map(({ name }) => name).join(', ')
      throw new Error(names ? `No such tool. There are: ${names}` : 'No server with tools is connected.')
    }
    for (const { name } of found) session.loadedTools.add(name)
    return found
      .map(({ name, description, parameters }) => `${name}: ${description}\n${JSON.stringify(parameters)}`)
      .join('\n\n')
  },
})
