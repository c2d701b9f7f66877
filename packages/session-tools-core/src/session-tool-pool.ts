import { getBrowserToolEnabled } from '@lumet/shared/config/app-settings'
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { SESSION_TOOL_PREFIX } from '@lumet/shared/dadud/session-tools'
import type { PooledTool, ToolPool } from '@lumet/shared/mcp/tool-pool'
import { readArguments, refuseUnknownArguments } from '@lumet/shared/utils/given-arguments'
import * as z from 'zod'
import { findScriptLanguages } from './scripts/script-runtime'
import { createSessionToolContext, errorResponse, Refusal, type SessionToolDef } from './session-tool'
import { SESSION_TOOL_DEFS } from './session-tool-defs'

const POOLED_TOOLS: ReadonlyMap<string, { tool: SessionToolDef; listing: PooledTool }> = new Map(
  SESSION_TOOL_DEFS.map((tool) => [SESSION_TOOL_PREFIX + tool.name, { tool, listing: toListing(tool) }]),
)

function toListing({ name, description, inputSchema, readOnly }: SessionToolDef): PooledTool {
  return {
    name: SESSION_TOOL_PREFIX + name,
    description,
    inputSchema: z.toJSONSchema(inputSchema, { io: 'input' }) as PooledTool['inputSchema'],
    ...(readOnly && { annotations: { readOnlyHint: true } }),
  }
}

const SCRIPT_TOOLS = new Set(['transform_data', 'script_sandbox'])

/** A model that is offered a language of scripts takes it to be installed. Where there is none, its first call says so. */
function offerInstalled({ name }: SessionToolDef, listing: PooledTool): PooledTool {
  const languages = SCRIPT_TOOLS.has(name) ? findScriptLanguages() : []
  // Endpoints refuse a choice of nothing, and the whole request with it.
  if (languages.length === 0) return listing
  const { inputSchema } = listing
  const { language, ...others } = inputSchema.properties ?? {}
  const properties = { language: { ...language, enum: languages }, ...others }
  return { ...listing, inputSchema: { ...inputSchema, properties } }
}

function isOffered({ name }: SessionToolDef): boolean {
  if (name === 'send_developer_feedback') return FEATURE_FLAGS.developerFeedback
  return name !== 'browser_tool' || getBrowserToolEnabled()
}

/** The app's own tools for the agent of one session, which may take another id at any time. */
export function createSessionToolPool(session: { readonly id: string }, workspacePath: string): ToolPool {
  return {
    getProxyToolDefs: () =>
      [...POOLED_TOOLS.values()].flatMap(({ tool, listing }) =>
        isOffered(tool) ? offerInstalled(tool, listing) : [],
      ),
    // Whatever else bears the prefix is no tool of a source either.
    isProxyTool: (name) => name.startsWith(SESSION_TOOL_PREFIX),
    async callTool(name, args, signal) {
      const tool = POOLED_TOOLS.get(name)?.tool
      if (!tool || !isOffered(tool)) return errorResponse(`Unknown tool: ${name}`)
      const given = readArguments(tool.inputSchema, args)
      const refusal = refuseUnknownArguments(Object.keys(tool.inputSchema.shape), given)
      if (refusal) return errorResponse(`Wrong arguments for ${tool.name}: ${refusal}`)
      const parsed = tool.inputSchema.safeParse(given)
      if (!parsed.success) {
        return errorResponse(`Wrong arguments for ${tool.name}: ${z.prettifyError(parsed.error)}`)
      }
      try {
        return await tool.handler(createSessionToolContext(session.id, workspacePath, signal), parsed.data)
      } catch (error) {
        const { message } = error as Error
        return errorResponse(
          error instanceof Refusal ? message : `${tool.failure}: ${message || 'Unknown error'}`,
        )
      }
    },
  }
}
