// A small MCP server over standard input and output: what lies in the shop's warehouse, so that a source is there to try.
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js'

const STOCK: Record<string, number> = { 'Desk lamp': 42, 'Coffee mug': 310, 'Wool blanket': 8 }

const product = { type: 'string', description: 'The name of a product' }
const tools = [
  {
    name: 'list_stock',
    description: 'Lists how many pieces of each product are in stock',
    inputSchema: { type: 'object' as const, properties: {} },
    annotations: { readOnlyHint: true },
  },
  {
    name: 'reorder_product',
    description: 'Orders more pieces of a product from its maker',
    inputSchema: { type: 'object' as const, properties: { product, pieces: { type: 'integer' } } },
  },
]

const server = new Server({ name: 'stock', version: '1.0.0' }, { capabilities: { tools: {} } })
server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }))
server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
  const { product: name, pieces } = (params.arguments ?? {}) as { product?: string; pieces?: number }
  if (params.name === 'reorder_product' && name) STOCK[name] = (STOCK[name] ?? 0) + (pieces ?? 0)
  return { content: [{ type: 'text', text: JSON.stringify(STOCK) }] }
})
await server.connect(new StdioServerTransport())
