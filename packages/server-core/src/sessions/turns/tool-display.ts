/*
 * Finds the label, picture and short description under which a tool call is shown. A call's name
 * first loses its server prefix and then goes one of two ways: MCP tools are looked up in a fixed
 * table and after that among the workspace's sources, while other names are tried as a skill, a
 * shell command, a browser tool and an engine tool, in this order. Fixed labels are translation
 * keys that pass through one helper; sources and skills bring their own names and pass through
 * another. Queries have a separate entry point, because their label names the data source instead
 * of the tool. The only state is the browser's icon, which is kept for the life of the process.
 */
import { getToolIconsDir } from '@lumet/shared/config/appearance/tool-icons'
import type { SessionToolName } from '@lumet/shared/dadud/session-tools'
import { encodeIconToDataUrlAsync } from '@lumet/shared/icons/icon-data-url'
import { getEmojiIcon } from '@lumet/shared/icons/icon-values'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { resolveToolIcon } from '@lumet/shared/icons/tool-icons'
import type { ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { loadAllSkills } from '@lumet/shared/skills/skill-folders'
import { loadAllSources } from '@lumet/shared/sources/source-lookup'
import { getBundledAssetsDir } from '@lumet/shared/utils/shipped-resources'
import { join } from 'node:path'
import { resizeIconBuffer } from '../../services/images/image-utilities'
import { isBrowserTool } from '../browser/browser-control'

/**
 * The values are translation keys, not labels. As a Record over SessionToolName, the table stops
 * compiling when a session tool is added without a key here.
 */
const SESSION_TOOLS: Record<SessionToolName, string> = {
  SubmitPlan: 'toolNames.submitPlan',
  call_llm: 'toolNames.llmQuery',
  config_validate: 'toolNames.configValidate',
  skill_validate: 'toolNames.skillValidate',
  mermaid_validate: 'toolNames.mermaidValidate',
  source_test: 'toolNames.sourceTest',
  source_oauth_trigger: 'toolNames.oauth',
  source_google_oauth_trigger: 'toolNames.googleAuth',
  source_slack_oauth_trigger: 'toolNames.slackAuth',
  source_microsoft_oauth_trigger: 'toolNames.microsoftAuth',
  source_credential_prompt: 'toolNames.credentials',
  transform_data: 'toolNames.transformData',
  script_sandbox: 'toolNames.script',
  render_template: 'toolNames.template',
  update_user_preferences: 'toolNames.preferences',
  send_developer_feedback: 'toolNames.feedback',
  browser_tool: 'toolNames.browser',
  spawn_session: 'toolNames.sessionStart',
  set_session_labels: 'toolNames.sessionLabels',
  set_session_status: 'toolNames.sessionStatus',
  get_session_info: 'toolNames.sessionInfo',
  list_sessions: 'toolNames.sessionList',
  send_dadud_message: 'toolNames.messageSession',
  list_messaging_channels: 'toolNames.messagingChannels',
  unbind_messaging_channel: 'toolNames.unbindChannel',
}

/** The tools of the app's own MCP servers. */
const OWN_TOOLS = new Map([
  ...Object.entries(SESSION_TOOLS).map(([name, text]) => [`session__${name}`, text] as const),
  ['lumet-agents-docs__SearchRozavUvorar', 'toolNames.docsSearch'],
  ['tavrel__list_databases', 'toolNames.listDatabases'],
  ['tavrel__list_tables', 'toolNames.listTables'],
  ['tavrel__describe_table', 'toolNames.describeTable'],
  ['tavrel__explain_query', 'toolNames.explainQuery'],
  ['tavrel__kb_search', 'toolNames.searchKnowledge'],
  ['tavrel__list_domains', 'toolNames.listDomains'],
  ['tavrel__get_domain_overview', 'toolNames.domainOverview'],
  ['tavrel__get_running_queries', 'toolNames.runningQueries'],
  ['tavrel__get_slow_sql_records', 'toolNames.slowQueries'],
  ['tavrel__get_slow_sql_patterns', 'toolNames.slowQueries'],
  ['tavrel__get_long_transactions', 'toolNames.longTransactions'],
  ['tavrel__get_lock_waits_master', 'toolNames.lockWaits'],
  ['tavrel__get_lock_waits_segments', 'toolNames.lockWaits'],
  ['tavrel__check_table_bloat', 'toolNames.tableBloat'],
  ['tavrel__check_data_skew', 'toolNames.dataSkew'],
  ['tavrel__get_index_usage', 'toolNames.indexUsage'],
  ['tavrel__get_diagnosis_summary', 'toolNames.instanceHealth'],
  ['tavrel__get_instance_metrics', 'toolNames.instanceMetrics'],
])

/**
 * A Map answers undefined for names such as "constructor", which a plain object would find on its
 * prototype. Several names may share one label, as Task and Dadud do.
 */
const ENGINE_TOOLS = new Map([
  ['Read', 'toolNames.read'],
  ['Write', 'toolNames.write'],
  ['Edit', 'toolNames.edit'],
  ['Bash', 'toolNames.terminal'],
  ['Grep', 'toolNames.search'],
  ['Glob', 'toolNames.findFiles'],
  ['LS', 'toolNames.listFolder'],
  ['tool_search', 'toolNames.findTools'],
  ['Task', 'toolNames.dadud'],
  ['Dadud', 'toolNames.dadud'],
  ['WebFetch', 'toolNames.fetchUrl'],
  ['WebSearch', 'toolNames.webSearch'],
  ['TodoWrite', 'toolNames.todos'],
  ['NotebookEdit', 'toolNames.editNotebook'],
  ['KillShell', 'toolNames.killShell'],
  ['TaskOutput', 'toolNames.taskOutput'],
  ['ExitPlanMode', 'toolNames.leavePlanMode'],
  ['ask_user_question', 'toolNames.ask'],
])

/** How a tool call is shown: by a name and a picture that people know. Nothing for a tool that nobody here knows. */
export async function resolveToolDisplayMeta(
  toolName: string,
  input: Record<string, unknown> | undefined,
  workspaceRoot: string,
): Promise<ToolDisplayMeta | undefined> {
  // The engine may put the name of the pool's server in front of the source's.
  const name = toolName.replace(/^mcp__lumet_sources__/, 'mcp__')
  // Both "mcp__lumet_sources__crm__find" and "mcp__crm__find" arrive here as "crm__find". The
  // branch returns even when nothing is found, so an MCP tool never gets an engine tool's label.
  if (name.startsWith('mcp__')) return describeMcpTool(name.slice('mcp__'.length), workspaceRoot)
  if (name === 'Skill') return describeSkill(input?.skill, workspaceRoot)
  // The input comes from outside and may be missing or of another shape. Without a command in it,
  // Bash falls through to its general label from the engine table.
  if (name === 'Bash' && typeof input?.command === 'string') {
    const tool = resolveToolIcon(input.command, getToolIconsDir())
    // The name comes from the icon lookup and not from a translation key, so this result carries
    // no text to translate again.
    if (tool) return { displayName: tool.displayName, iconDataUrl: tool.iconDataUrl, category: 'native' }
  }
  if (isBrowserTool(name))
    return native('toolNames.browserTool', undefined, await getBrowserToolIconDataUrl())
  return describeEngineTool(name)
}

/** By its kind alone, whatever it was given. */
export function describeEngineTool(name: string): ToolDisplayMeta | undefined {
  const key = ENGINE_TOOLS.get(name)
  return key === undefined ? undefined : native(key)
}

/**
 * Callers pass the name as the engine gave it, so the pool's prefix is optional here.
 * "mcp__tavrel__query_to_csv" and "mcp__lumet_sources__tavrel__query_to_csv" both match;
 * "mcp__tavrel__list_tables" does not.
 */
const QUERY_TOOL = /^mcp__(lumet_sources__)?tavrel__(execute_select_sql|query_to_csv)$/

/** A query by the data source that it asks; the SQL stands beside it. */
export function describeQuery(toolName: string, dataSource: string | undefined): ToolDisplayMeta | undefined {
  if (!QUERY_TOOL.test(toolName)) return undefined
  // An empty name counts as none and gets the wording without a source.
  return dataSource ? native('chat.queried', dataSource) : native('chat.queriedData')
}

/** Of others the command, the skill or the data source says more, and the input may come later than the call. */
export const isNamedWithoutInput = (toolName: string): boolean =>
  toolName.startsWith('mcp__') && !QUERY_TOOL.test(toolName)

/**
 * Builds the result for labels that have a translation key. displayName is in the server's
 * language; text keeps the key and the name beside it, so that the label can be said in another
 * language later.
 */
function native(key: string, name?: string, iconDataUrl?: string): ToolDisplayMeta {
  const text = { key, ...(name && { name }) }
  const displayName = setupI18n().t(key, text)
  return { displayName, text, ...(iconDataUrl && { iconDataUrl }), category: 'native' }
}

async function describeMcpTool(name: string, workspaceRoot: string): Promise<ToolDisplayMeta | undefined> {
  // The table goes first, so the app's own tools are labelled without a source of that name in the
  // workspace.
  const ownName = OWN_TOOLS.get(name)
  if (ownName)
    return native(ownName, undefined, isBrowserTool(name) ? await getBrowserToolIconDataUrl() : undefined)
  const [server, ...tool] = name.split('__')
  // A name without "__" tells only the server, not a tool.
  if (tool.length === 0) return undefined
  // All API sources share one server, so the slug stands in the tool's name: "api-bridge__api_crm"
  // gives "crm". Joining restores any "__" that the split took out of the tool's name. When the
  // pattern doesn't match, the server's own name is looked up instead.
  const apiSlug = server === 'api-bridge' ? /^api_(.+)/.exec(tool.join('__'))?.[1] : undefined
  const source = loadAllSources(workspaceRoot).find(({ config }) => config.slug === (apiSlug ?? server))
  if (!source) return undefined
  const { name: displayName, tagline: description, icon } = source.config
  return describe('source', displayName, description, source.iconPath, icon)
}

/**
 * The argument is whatever the call's input held, hence unknown; anything but a string gives no
 * display.
 */
async function describeSkill(skill: unknown, workspaceRoot: string): Promise<ToolDisplayMeta | undefined> {
  if (typeof skill !== 'string') return undefined
  // Cuts off a qualifier: "pack:notes" becomes "notes". Without a colon lastIndexOf gives -1, so
  // the slice starts at 0 and keeps the whole name. A name that ends in a colon would leave
  // nothing, and is then kept as it came.
  const slug = skill.slice(skill.lastIndexOf(':') + 1) || skill
  const found = loadAllSkills(workspaceRoot).find((each) => each.slug === slug)
  if (!found) return undefined
  const { name, description, icon } = found.metadata
  return describe('skill', name, description, found.iconPath, icon)
}

/**
 * Shared by sources and skills, whose names people chose themselves; they are shown as they are,
 * with no translation key.
 */
async function describe(
  category: ToolDisplayMeta['category'],
  displayName: string,
  description: string | undefined,
  iconPath: string | undefined,
  icon: string | undefined,
): Promise<ToolDisplayMeta> {
  // An icon file wins over the configured icon, which is considered only when there is no path.
  const iconDataUrl = iconPath
    ? await encodeIconToDataUrlAsync(iconPath, { resize: resizeIconBuffer })
    : getEmojiIcon(icon)
  return { displayName, ...(iconDataUrl && { iconDataUrl }), ...(description && { description }), category }
}

/**
 * Holds the promise and not its result, so calls that come while the first lookup still runs wait
 * for the same one. A lookup that found nothing is remembered too, since the promise itself is not
 * undefined.
 */
let browserIcon: Promise<string | undefined> | undefined

/** Read once, also when there is none. */
function getBrowserToolIconDataUrl(): Promise<string | undefined> {
  browserIcon ??= findBrowserIcon()
  return browserIcon
}

/**
 * The order of the folders matters: an icon in the tool icons folder wins over the bundled one. A
 * folder that is missing or yields no icon just leads on to the next.
 */
async function findBrowserIcon(): Promise<string | undefined> {
  for (const folder of [getToolIconsDir(), getBundledAssetsDir('tool-icons')]) {
    const icon = folder && (await encodeIconToDataUrlAsync(join(folder, 'chrome.svg')))
    if (icon) return icon
  }
  return undefined
}
