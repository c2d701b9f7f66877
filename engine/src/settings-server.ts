/*
 * Builds the table of JSON-RPC methods through which settings, permission rules, providers, skills
 * and single MCP tool calls are reached without a session. A handler takes raw params, has the
 * small helpers turn them into a folder, a scope or an index, and passes these to the modules that
 * do the reading and writing. Handlers that change core settings, memory or permission rules
 * answer with the settings read afresh afterwards, so the caller need not merge its change itself.
 * No state is held here between requests.
 */
import type { OrvanPermissionSettings } from '@lumet/shared/dadud/core/engine-settings-types'
import type { JsonRpcHandler, JsonRpcParams } from '@lumet/shared/utils/json-rpc-peer'
import { expandPath } from '@lumet/shared/utils/paths'
import { installSkill } from './install-skill'
import { toMcpServer } from './mcp/mcp-server'
import { callServerTool } from './mcp/server-tools'
import { describeModelsByEndpoint } from './model/model-entries'
import { checkWorkspace, connectProvider, listProviders } from './model/providers'
import { readCoreSettings, setCoreValue, setHook, setMcpServer } from './settings/core-settings'
import { getMemoryPaths, readMemorySettings, updateMemorySettings } from './settings/memory-settings'
import {
  isRuleType,
  readPermissionSettings,
  readRulesInForce,
  setPermissionRules,
} from './settings/permission-rules'
import { findRule, listPlaces, parseRule } from './settings/rule-matching'
import { optionalText, refuse, requireText } from './params'
import {
  asRecord,
  getSettingsPath,
  requireReadableSettings,
  type SettingsScope,
} from './settings/settings-file'
import { deleteSkill, setSkillEnabled } from './skills'
import { BUILT_IN_TOOLS } from './tools/built-in-tools'
import { isGitConfig } from './tools/hidden-logins'
import { readFileTool } from './tools/read-file'

/** A rule for a tool that there isn't would only seem to protect. Servers may still come, so that any of theirs will do. */
function namesTool(rule: string): boolean {
  // The pattern wants at least one character after the prefix: mcp__x passes, a bare mcp__ does
  // not. Built-in tools match by their own name or by one of their ruleNames.
  const { name } = parseRule(rule)
  return (
    /^mcp__./.test(name) || BUILT_IN_TOOLS.some((tool) => tool.name === name || tool.ruleNames.includes(name))
  )
}

/** With the rules that were written by hand for no tool. */
function showPermissionSettings(cwd: string): OrvanPermissionSettings {
  // The idle rules come from the merged settings and lie in one flat list, which no longer tells
  // the type a rule had.
  const settings = readPermissionSettings(cwd)
  return {
    ...settings,
    idle: Object.values(settings.merged).flatMap((rules: string[]) =>
      rules.filter((rule) => !namesTool(rule)),
    ),
  }
}

/** Without asking the user. What the app itself copies of files must not get around the rules. */
function mayRead({ path, ...params }: JsonRpcParams): boolean {
  const cwd = folderOf(params)
  const { name, ruleNames } = readFileTool
  const target = expandPath(requireText({ path }, 'path'), cwd)
  // Of these, the agent gets to see no logins.
  if (listPlaces(target).some(isGitConfig)) return false
  // Rules may be written under the tool's name or under any of its ruleNames, so all of them are
  // looked up.
  const rule = findRule(readRulesInForce(cwd), { names: [name, ...ruleNames], target, isCommand: false, cwd })
  // Where no rule matches, the answer is yes. A rule that asks counts as no, because nobody can be
  // asked here.
  return rule !== 'deny' && rule !== 'ask'
}

/**
 * A cwd that is missing, empty or no string falls back to the folder in which the process runs.
 */
const folderOf = ({ cwd }: JsonRpcParams) => (typeof cwd === 'string' && cwd ? cwd : process.cwd())

function scopeOf({ scope }: JsonRpcParams): SettingsScope {
  // There is no default scope: a change with a missing or misspelt one must fail before it is
  // written to either file.
  if (scope === 'user' || scope === 'workspace') return scope
  throw refuse(`Unknown settings scope: ${String(scope)}`)
}

/**
 * Anything but an integer counts as no index, so "2" and 1.5 give undefined, which setHook takes
 * as a wish to add. A negative number passes here, but setHook refuses it, as no entry of the list
 * stands there.
 */
const indexOf = ({ index }: JsonRpcParams) => (Number.isInteger(index) ? (index as number) : undefined)

async function callTool(params: JsonRpcParams) {
  const toolName = requireText(params, 'toolName')
  const server = toMcpServer(optionalText(params.serverName) ?? 'server', params.server)
  // Zero, negative numbers and NaN are treated like a missing timeout.
  const timeoutMs =
    typeof params.timeoutMs === 'number' && params.timeoutMs > 0 ? params.timeoutMs : undefined
  // Params refused above this point fail the request itself. From here on, a failure becomes an
  // ordinary answer with success false. The await inside is needed for that: without it, a
  // rejected call would slip past the catch.
  try {
    // The server is spread last, so a cwd of its own would win over that of the request.
    const place = { cwd: folderOf(params), ...server }
    return {
      success: true,
      result: await callServerTool(place, toolName, asRecord(params.toolArguments), { timeoutMs }),
    }
  } catch (error) {
    return { success: false, error: (error as Error).message }
  }
}

/** Changes a setting, then answers with all of them, as the settings pages show them. */
function changing(
  change: (params: JsonRpcParams, scope: SettingsScope, cwd: string) => void,
): JsonRpcHandler {
  return (params) => {
    // The scope is checked while the arguments are evaluated, before change runs. The change has
    // to be synchronous, since the settings are read right after it and nothing waits for a
    // promise.
    change(params, scopeOf(params), folderOf(params))
    return readCoreSettings(folderOf(params))
  }
}

/** Answers with settings, for pages that show them. */
function showing(read: (cwd: string) => object): JsonRpcHandler {
  return (params) => {
    // If this raises, read is not reached, and the page gets an error instead of settings.
    requireReadableSettings(folderOf(params))
    return read(folderOf(params))
  }
}

/** What the app reads and changes without a session. */
export function createSettingsHandlers(): Record<string, JsonRpcHandler> {
  return {
    'orvan/settings/getCore': showing(readCoreSettings),
    'orvan/settings/setCoreValue': changing((params, scope, cwd) =>
      setCoreValue(scope, cwd, requireText(params, 'key'), params.value),
    ),
    'orvan/settings/setMcpServer': changing((params, scope, cwd) =>
      setMcpServer(scope, cwd, requireText(params, 'name'), asRecord(params.server)),
    ),
    'orvan/settings/removeMcpServer': changing((params, scope, cwd) =>
      setMcpServer(scope, cwd, requireText(params, 'name'), undefined),
    ),
    'orvan/settings/setHook': changing((params, scope, cwd) =>
      setHook(scope, cwd, requireText(params, 'event'), indexOf(params), asRecord(params.hook)),
    ),
    'orvan/settings/removeHook': changing((params, scope, cwd) => {
      // Without this check, setHook would take the missing index as adding, find no hook to add
      // and leave the list as it was, and the caller would hear of no error.
      const index = indexOf(params)
      if (index === undefined) throw refuse('index is missing')
      setHook(scope, cwd, requireText(params, 'event'), index, undefined)
    }),
    'orvan/settings/setExtensionSetting': (params) => {
      // Refuses whatever the params are, in line with readCoreSettings, whose list of extensions
      // is always empty.
      throw refuse(`The extension ${String(params.extensionId)} is not installed`)
    },
    'orvan/settings/getMemoryPaths': (params) => ({
      paths: getMemoryPaths(typeof params.projectRoot === 'string' ? params.projectRoot : folderOf(params)),
    }),
    'orvan/settings/getMemory': showing(readMemorySettings),
    'orvan/settings/setMemory': (params) => {
      updateMemorySettings(folderOf(params), params.updates)
      return readMemorySettings(folderOf(params))
    },
    'orvan/settings/getPath': (params) => ({ path: getSettingsPath('user', folderOf(params)) }),
    'orvan/permissions/getSettings': showing(showPermissionSettings),
    'orvan/permissions/setRules': (params) => {
      const { ruleType, rules } = params
      if (!isRuleType(ruleType) || !Array.isArray(rules)) throw refuse('Unknown permission rules')
      const [scope, cwd, wanted] = [scopeOf(params), folderOf(params), rules.map(String)]
      // Only the rules of the same scope and type count as known, compared as exact strings.
      const known = readPermissionSettings(cwd)[scope].rules[ruleType]
      // An idle rule that is already stored may stay, or else one old entry would block every
      // later edit of its list. Once its text is changed, it counts as new and must name a tool. A
      // single idle newcomer refuses the whole request before anything is written.
      const idle = wanted.find((rule) => !known.includes(rule) && !namesTool(rule))
      if (idle !== undefined)
        throw refuse(`No tool is named in "${idle}". A rule looks like Bash(git status).`)
      setPermissionRules(scope, cwd, ruleType, wanted)
      return showPermissionSettings(folderOf(params))
    },
    'orvan/permissions/mayRead': (params) => ({ mayRead: mayRead(params) }),
    'orvan/providers/list': (params) => listProviders(folderOf(params)),
    'orvan/providers/connect': (params) => connectProvider(folderOf(params), params),
    'orvan/status/workspace/providers': (params) => describeModelsByEndpoint(folderOf(params)),
    'orvan/status/workspace/preflight': (params) => checkWorkspace(folderOf(params)),
    'orvan/skills/install': (params) => installSkill(folderOf(params), asRecord(params.skill)),
    'orvan/skills/delete': (params) => deleteSkill(folderOf(params), asRecord(params.skill)),
    'orvan/skills/setEnabled': (params) => setSkillEnabled(folderOf(params), asRecord(params.skill)),
    'orvan/mcp/callTool': callTool,
  }
}
