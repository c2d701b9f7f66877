export type PermissionRequestType =
  'bash' | 'file_write' | 'api_mutation' | 'mcp_mutation' | 'ask_user_question'

/** The app's own tool that writes the rows of a query into a file. */
export const EXPORT_TOOL = 'mcp__tavrel__query_to_csv'

export interface UserQuestion {
  question: string
  header: string
  options: { label: string; description: string }[]
  multiSelect?: boolean
}

/** What an agent asks its owner before the engine goes on. */
export interface PermissionRequest {
  requestId: string
  toolName: string
  /** Of the source that the tool comes from. */
  sourceName?: string
  command?: string
  /** Where the command runs, if not in the session's working folder. */
  directory?: string
  description: string
  type: PermissionRequestType | 'admin_approval'
  reason?: string
  impact?: string
  /** Why the user's rules don't answer it. */
  problem?: string
  /** Of an approval by the machine's administrator only, like the next two. */
  appName?: string
  requiresSystemPrompt?: boolean
  rememberForMinutes?: number
  questions?: UserQuestion[]
  /** All that a tool is given which is neither a command nor a change of a file. */
  toolInput?: Record<string, unknown>
  /** The file that it writes is there already. */
  replacesFile?: boolean
  /** What a change of a file is given. The app shows it in the conversation; elsewhere it belongs to the question. */
  change?: Record<string, unknown>
  metadata?: { source?: string }
  /** Added by the session manager before clients see the request. */
  sessionId?: string
  commandHash?: string
  approvalTtlSeconds?: number
}

/** All that a tool is given, in lines. */
export function formatToolInput(input: Record<string, unknown>): string {
  return Object.entries(input)
    .map(([name, value]) => {
      const text = typeof value === 'string' ? value : JSON.stringify(value, null, 2)
      return `${name}:${text.includes('\n') ? '\n' : ' '}${text}`
    })
    .join('\n')
}
