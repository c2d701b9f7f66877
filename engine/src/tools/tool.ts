import { readArguments } from '@lumet/shared/utils/given-arguments'
import * as z from 'zod'
import type { EngineSession } from '../sessions/session'
import type { SessionUpdate } from '../sessions/history-updates'

export type ToolKind = 'read' | 'search' | 'edit' | 'execute' | 'fetch' | 'switch_mode' | 'other'

export type ToolArguments = Record<string, unknown>

/** What the user sees of a call before agreeing to it. */
export type PreviewItem =
  | { type: 'diff'; path: string; oldText: string | null; newText: string }
  | { type: 'content'; content: { type: 'text'; text: string } }

export interface UserAnswer {
  isAllowed: boolean
  /** The user chose the option that reaches beyond this one call. */
  isAlways: boolean
  answers: Record<string, unknown>
  /** Why the client refused, in words for the model. */
  reason?: string
  /** The client's rules allowed it; nobody saw what will change. */
  isByRule: boolean
  /** In place of the call's own: what the user agreed to needs them. */
  args?: ToolArguments
}

export interface ToolContext {
  session: EngineSession
  signal: AbortSignal
  /** The user has seen what the call will change, and agreed. */
  isConfirmed?: boolean
  /** Asks the user about this very call; `always` words the wider option. */
  askUser: (always: string, preview?: PreviewItem[]) => Promise<UserAnswer>
  sendUpdate: (update: SessionUpdate) => void
}

export interface ToolOutput {
  text: string
  /** Base64, for the model to look at. */
  pictures: { data: string; mimeType: string }[]
}

export interface Tool {
  name: string
  /** Of a server's tool whose name no model would take: what rules, users and the app call it. */
  trueName?: string
  description: string
  kind: ToolKind
  /** JSON schema of the arguments. */
  parameters: object
  /** Names that permission rules may use for it, besides its own. */
  ruleNames: string[]
  title(args: ToolArguments): string
  /** What the call is about: the command, path or host that rules and "always" are held against. */
  target(args: ToolArguments, cwd: string): string | undefined
  preview?(args: ToolArguments, session: EngineSession): PreviewItem[] | Promise<PreviewItem[]>
  /** Which server and data a call reaches: who agreed to a tool for one has not agreed to it for another. */
  reach?(args: ToolArguments, session: EngineSession): string
  /** The data that it works on, for whoever is asked: the arguments mostly don't name it, and the chat may have gone on to other data. */
  place?(args: ToolArguments, session: EngineSession): Record<string, unknown>
  /** The arguments as they are judged, shown to the user and run, where the session adds to the model's. */
  complete?(args: ToolArguments, session: EngineSession): ToolArguments
  /** Served by the app: its own tools and those of the workspace's sources. */
  isFromApp?: boolean
  /** Passes without a question where tools of its kind would ask. */
  isTrusted?: boolean
  /** Changes nothing, as far as is known; by its name alone, it may be given a statement that does. */
  isReadOnly?: boolean | 'by name'
  /** Gives the text for the model; a failure's message is for the model as well. */
  run(args: ToolArguments, context: ToolContext): Promise<string | ToolOutput>
}

/** Of an MCP server, the app's own included. */
export const isFromServer = ({ name }: Tool): boolean => name.startsWith('mcp__')

interface ToolDefinition<Args> extends Omit<
  Tool,
  'parameters' | 'ruleNames' | 'title' | 'target' | 'preview' | 'run'
> {
  args: z.ZodObject & z.ZodType<Args>
  ruleNames?: string[]
  title: (args: Args) => string | undefined
  target?: (args: Args, cwd: string) => string
  preview?: (args: Args, session: EngineSession) => PreviewItem[] | Promise<PreviewItem[]>
  run: (args: Args, context: ToolContext) => Promise<string>
}

/** Makes a tool whose functions get arguments that hold to their schema. */
export function defineTool<Args>(definition: ToolDefinition<Args>): Tool {
  const { args: schema, title, target, preview, run, ruleNames = [], ...fixed } = definition
  const parse = (args: ToolArguments): Args => {
    const result = schema.safeParse(readArguments(schema, args))
    if (!result.success)
      throw new Error(`Wrong arguments for ${definition.name}: ${z.prettifyError(result.error)}`)
    return result.data
  }
  return {
    ...fixed,
    ruleNames,
    parameters: z.toJSONSchema(schema, { io: 'input' }),
    // The call is shown even when its arguments are wrong; running it then says what is wrong.
    title: (args) => title(args as Args) || definition.name,
    target: (args, cwd) => target?.(parse(args), cwd),
    ...(preview && { preview: (args, session) => preview(parse(args), session) }),
    // Whoever judges the call must not take a path that the tool doesn't know for the one that it writes to.
    complete: (args) => parse(args) as ToolArguments,
    run: async (args, context) => run(parse(args), context),
  }
}

export const textPreview = (text: string): PreviewItem[] => [
  { type: 'content', content: { type: 'text', text } },
]
