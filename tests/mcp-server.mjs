// A small MCP server over standard input and output, marked as the warehouse's. Its tools answer with what they were given.
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js'

const text = { type: 'string' }
const tools = ['execute_select_sql', 'drop_table'].map((name) => ({
  name,
  description: `Test tool ${name}`,
  inputSchema: { type: 'object', properties: { query: text, data_source_id: text, database: text } },
  _meta: { 'lumet/database': {} },
}))

const server = new Server({ name: 'test', version: '1.0.0' }, { capabilities: { tools: {} } })
server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }))
server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
  // Ends the process before any answer, so the caller loses the connection in the middle of a
  // call.
  if (params.arguments?.query === 'die') process.exit()
  return answer(params)
})
/**
 * The process id shows the caller whether two calls reached the same process or a restarted one.
 * It comes last and so wins over an argument named `process`. The query 'picture' adds an image,
 * and 'wrong' marks the result as an error.
 */
const answer = (params) => ({
  content: [
    { type: 'text', text: JSON.stringify({ ...params.arguments, process: process.pid }) },
    ...(params.arguments?.query === 'picture'
      ? [{ type: 'image', data: 'AAAA', mimeType: 'image/png' }]
      : []),
  ],
  isError: params.arguments?.query === 'wrong',
})
// Connects last, when the handlers and `answer` are in place.
await server.connect(new StdioServerTransport())
