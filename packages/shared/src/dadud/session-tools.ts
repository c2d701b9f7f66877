import { FEATURE_FLAGS } from '../config/feature-flags'

/** In front of a session tool's name where an agent calls it. */
export const SESSION_TOOL_PREFIX = 'mcp__session__'

/** The app's own tools for an agent session, and whether Plan mode allows them. */
const PLAN_MODE_RULES = {
  SubmitPlan: 'allow',
  config_validate: 'allow',
  skill_validate: 'allow',
  mermaid_validate: 'allow',
  source_test: 'allow',
  source_oauth_trigger: 'block',
  source_google_oauth_trigger: 'block',
  source_slack_oauth_trigger: 'block',
  source_microsoft_oauth_trigger: 'block',
  source_credential_prompt: 'block',
  update_user_preferences: 'block',
  transform_data: 'allow',
  script_sandbox: 'allow',
  render_template: 'allow',
  send_developer_feedback: 'allow',
  call_llm: 'allow',
  spawn_session: 'block',
  browser_tool: 'allow',
  set_session_labels: 'block',
  set_session_status: 'block',
  get_session_info: 'allow',
  list_sessions: 'allow',
  send_dadud_message: 'block',
  list_messaging_channels: 'allow',
  unbind_messaging_channel: 'block',
} as const

export type SessionToolName = keyof typeof PLAN_MODE_RULES

const SESSION_TOOL_NAMES = Object.keys(PLAN_MODE_RULES) as SessionToolName[]

function isSessionToolName(name: string): name is SessionToolName {
  return Object.hasOwn(PLAN_MODE_RULES, name)
}

/** The tools that Plan mode lets through, each behind the prefix. */
export function getSessionSafeAllowedToolNames({
  prefix = '',
  includeDeveloperFeedback = FEATURE_FLAGS.developerFeedback,
} = {}): Set<string> {
  const names = SESSION_TOOL_NAMES.filter(
    (name) =>
      PLAN_MODE_RULES[name] === 'allow' && (includeDeveloperFeedback || name !== 'send_developer_feedback'),
  )
  return new Set(names.map((name) => prefix + name))
}

/** What a plan or a sign-in waits for is the user's answer, so that the turn ends while such a tool still runs. */
export function isHandoverTool(toolName: string): boolean {
  return /^mcp__session__(SubmitPlan|source_\w+_(trigger|prompt))$/.test(toolName)
}

/** `free`: never asked about. `ask`: asked about in every mode but YOLO. `change`: so too, and refused in Plan mode. */
export type SessionToolConsent = 'free' | 'ask' | 'change'

/** What a call needs from the user. Undefined for a name, prefix included, that is none of the app's own tools. */
export function getSessionToolConsent(
  toolName: string,
  args: Record<string, unknown>,
): SessionToolConsent | undefined {
  if (!toolName.startsWith(SESSION_TOOL_PREFIX)) return undefined
  const name = toolName.slice(SESSION_TOOL_PREFIX.length)
  if (!isSessionToolName(name)) return undefined
  // A test starts the program that a source's configuration names, and an agent may have written that unasked.
  if (name === 'source_test') return 'ask'
  if (name === 'browser_tool' && isUpload(args.command)) return 'ask'
  // Such a tool is itself a question to the user, who should not be asked whether to be asked.
  if (isHandoverTool(toolName)) return 'free'
  return PLAN_MODE_RULES[name] === 'allow' ? 'free' : 'change'
}

/** An upload hands local files to a web site. A text may hold several commands. */
function isUpload(command: unknown): boolean {
  if (Array.isArray(command)) return String(command[0]).trim().toLowerCase() === 'upload'
  return typeof command === 'string' && /(^|[;\n])[\s"']*upload\b/i.test(command)
}
