/*
 * Gathers a workspace's chosen sources, skills and automations into one bundle that can be written
 * as JSON. Each kind is read from disk, narrowed to the selection and checked entry by entry, so
 * that one bad entry drops out alone. Settings of sources and automations are cleaned on a clone,
 * after the choice is made. A single warnings list is handed down through the helpers, which add
 * to it what was skipped, stripped or hidden, and it comes back beside the bundle.
 */
import { isSecretName } from '@lumet/core/secret-names'
import { existsSync, readdirSync } from 'node:fs'
import { join, relative } from 'node:path'
import { resolveAutomationsConfigPath } from '../automations/automations-path'
import type { AutomationMatcher, WebhookAction } from '../automations/automations-schema'
import { generateShortId } from '../automations/matcher-ids'
import { isTemplatedValue } from '../automations/templated-value'
import { validateAutomationsConfig } from '../automations/check-automations-config'
import { loadWorkspaceConfig } from '../config/workspaces/workspace-folder'
import {
  getWorkspaceSkillsPath,
  getWorkspaceSourcesPath,
  listSubdirNames,
} from '../config/workspaces/workspace-paths'
import { isFolderName } from '../skills/skill-folders'
import { loadSourceConfig } from '../sources/source-folders'
import { getSourcePath } from '../sources/source-paths'
import { SOURCE_SLUG_REGEX } from '../sources/source-slug'
import type { FolderSourceConfig } from '../sources/source-types'
import type { BundleFile } from '../utils/bundle-file'
import { collectDirectoryFiles, MAX_BUNDLE_SIZE_BYTES } from '../utils/bundle-files'
import { readJsonFileSync } from '../utils/json-files'
import type {
  AutomationEntry,
  ExportResourcesOptions,
  ExportResult,
  ResourceBundle,
  Selection,
  SkillEntry,
  SourceEntry,
} from './resource-types'
import { hideWrittenSecrets } from './written-secrets'

/** Packs what was chosen, without secrets. Whatever can't be packed becomes a warning. */
export function exportResources(rootPath: string, options: ExportResourcesOptions): ExportResult {
  const { sources, skills, automations } = options
  const warnings: string[] = []
  const sourceWorkspace = loadWorkspaceConfig(rootPath)?.name
  // A kind that was not asked for has no key in resources, while one that was asked for but
  // yielded nothing stands there as an empty list. The three exports run in this order, so the
  // warnings come in it too.
  const bundle: ResourceBundle = {
    version: 1,
    exportedAt: Date.now(),
    resources: {
      ...(sources && { sources: exportSources(rootPath, sources, warnings) }),
      ...(skills && { skills: exportSkills(rootPath, skills, warnings) }),
      ...(automations && {
        automations: exportAutomations(rootPath, automations === true ? 'all' : automations, warnings),
      }),
    },
    ...(sourceWorkspace && { sourceWorkspace }),
  }
  // Counts the bytes of the JSON text, in which file contents are base64 and so about a third
  // larger than on disk. Going over only adds a warning here, but validateResourceBundle refuses
  // such a bundle at import.
  if (Buffer.byteLength(JSON.stringify(bundle)) > MAX_BUNDLE_SIZE_BYTES) {
    warnings.push('Bundle exceeds 100MB size limit')
  }
  return { bundle, warnings }
}

/**
 * Named slugs come back just as given, so the callers must check their form and whether they
 * exist. Only for 'all' are dot folders passed over, among them the .tmp- and .old- folders that
 * an import works with.
 */
function listSlugs(folder: string, selection: Selection): string[] {
  if (selection !== 'all') return selection
  return listSubdirNames(folder).filter((name) => !name.startsWith('.'))
}

/**
 * Inside flatMap, skip adds the warning and returns an empty list, so the slug vanishes from the
 * outcome and the next one goes on.
 */
function exportSources(rootPath: string, selection: Selection, warnings: string[]): SourceEntry[] {
  const folder = getWorkspaceSourcesPath(rootPath)
  if (!existsSync(folder)) return []
  return listSlugs(folder, selection).flatMap((slug) => {
    const skip = (reason: string): [] => {
      warnings.push(`Source '${slug}' ${reason}, skipping`)
      return []
    }
    // A selected slug can be any text, so its form is checked before a path is made from it.
    if (!SOURCE_SLUG_REGEX.test(slug)) return skip('has invalid slug format')
    const path = getSourcePath(rootPath, slug)
    if (!existsSync(path)) return skip('not found')
    const config = loadSourceConfig(rootPath, slug)
    if (!config) return skip('has invalid config')
    // The copies beside the settings hold the same secrets.
    const files = collectFiles(path, `Source '${slug}'`, warnings).filter(
      (file) => !/(^|\/)config\.json/i.test(file.relativePath),
    )
    // The filter above works at any depth, in any case and on longer names too: "config.json.bak"
    // and "old/Config.JSON" are dropped, "my-config.json" stays. The settings travel only as the
    // cleaned config object.
    return [{ slug, config: sanitizeSourceConfig(config, warnings), files }]
  })
}

/** A link would lead nowhere, or to what was not chosen. */
function collectFiles(folder: string, label: string, warnings: string[]): BundleFile[] {
  // Paths are made relative to the folder for the warning. A link at "docs/guide" is named there,
  // one at ".venv/bin/python" is not, as the last filter drops paths with a dot entry at any
  // level, with either kind of slash.
  const links = readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isSymbolicLink())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
    // Hidden entries stay at home anyway, such as a program's environment with dozens of links.
    .filter((path) => !/(^|[/\\])\./.test(path))
  if (links.length > 0) warnings.push(`${label}: left out links (${links.join(', ')})`)
  return collectDirectoryFiles(folder)
}

/** The source asks for its sign-in again where it arrives. */
function sanitizeSourceConfig(original: FolderSourceConfig, warnings: string[]): FolderSourceConfig {
  // The steps below delete and overwrite in place, so they need a deep copy to leave the loaded
  // settings alone.
  const config = structuredClone(original)
  const { mcp, api } = config
  config.isAuthenticated = false
  delete config.connectionError
  delete config.lastTestedAt
  // The mcp part's authType goes before the api part's. Without one, or with "none", the status is
  // removed instead of set, and the import then marks a stdio source as "untested".
  const authType = mcp?.authType ?? api?.authType
  if (authType && authType !== 'none') config.connectionStatus = 'needs_auth'
  else delete config.connectionStatus

  // Removes a whole field and reports it. A field that is missing or empty stays as it is without
  // a warning: an env of {} is kept, an env with one variable is deleted.
  const strip = <Part extends object>(part: Part | undefined, key: keyof Part, text: string): void => {
    const value = part?.[key]
    if (!part || !value || (typeof value === 'object' && Object.keys(value).length === 0)) return
    delete part[key]
    warnings.push(`Source '${config.slug}': stripped ${text}`)
  }
  strip(api, 'googleOAuthClientSecret', 'googleOAuthClientSecret')
  strip(api?.oauth, 'clientSecret', 'api.oauth.clientSecret')
  strip(mcp, 'env', 'mcp.env (may contain secrets)')
  strip(mcp, 'headers', 'mcp.headers (may contain auth tokens)')
  strip(api, 'defaultHeaders', 'api.defaultHeaders (may contain auth tokens)')
  // Other than strip, this keeps the field and replaces only what hideWrittenSecrets changes in
  // it, since a source can't work without its url or path. The place and the key make up the name
  // in the warning, such as "api.baseUrl".
  const hide = (part: object | undefined, place: string, ...keys: string[]): void =>
    hideSecretsIn(part, keys, (key) =>
      warnings.push(`Source '${config.slug}': hid a secret in ${place}.${key}`),
    )
  hide(mcp, 'mcp', 'url', 'args')
  hide(api, 'api', 'baseUrl')
  hide(api?.testEndpoint, 'api.testEndpoint', 'path', 'headers', 'body')
  hide(api?.renewEndpoint, 'api.renewEndpoint', 'path', 'headers', 'body')
  return config
}

/**
 * Writes into the part it is given, so callers must pass a clone. A missing part is treated as an
 * empty object.
 */
function hideSecretsIn(part: object | undefined, keys: string[], onHidden: (key: string) => void): void {
  const fields = (part ?? {}) as Record<string, unknown>
  for (const key of keys) {
    const shown = hideWrittenSecrets(fields[key])
    // Compared as JSON text, because an equal copy is still another object and would otherwise be
    // reported as a hidden secret.
    if (JSON.stringify(shown) === JSON.stringify(fields[key])) continue
    fields[key] = shown
    onHidden(key)
  }
}

function exportSkills(rootPath: string, selection: Selection, warnings: string[]): SkillEntry[] {
  const folder = getWorkspaceSkillsPath(rootPath)
  if (!existsSync(folder)) return []
  return listSlugs(folder, selection).flatMap((slug) => {
    const skip = (reason: string): [] => {
      warnings.push(`Skill '${slug}' ${reason}, skipping`)
      return []
    }
    if (!isFolderName(slug)) return skip('has invalid slug format')
    if (!existsSync(join(folder, slug))) return skip('not found')
    const files = collectFiles(join(folder, slug), `Skill '${slug}'`, warnings)
    // Only a file at the top of the folder with exactly this name counts, so "docs/SKILL.md" is
    // not enough. The import asks for the same.
    const hasText = files.some(({ relativePath }) => relativePath === 'SKILL.md')
    return hasText ? [{ slug, files }] : skip('missing SKILL.md')
  })
}

/**
 * Cleans after the selection, so that warnings speak only of automations that are really exported.
 */
function exportAutomations(rootPath: string, selection: Selection, warnings: string[]): AutomationEntry[] {
  const all = readAutomations(rootPath, warnings)
  const chosen = selection === 'all' ? all : selectAutomations(all, selection, warnings)
  return chosen.map((entry) => ({
    ...entry,
    matcher: sanitizeAutomationMatcher(entry.matcher, entry.name ?? entry.id, warnings),
  }))
}

/**
 * A file that is missing, unreadable or invalid gives one warning and no automations, and the rest
 * of the export goes on.
 */
function readAutomations(rootPath: string, warnings: string[]): AutomationEntry[] {
  const path = resolveAutomationsConfigPath(rootPath)
  const fail = (warning: string): [] => {
    warnings.push(warning)
    return []
  }
  if (!existsSync(path)) return fail('No automations.json found in workspace')
  let content: unknown
  try {
    content = readJsonFileSync(path)
  } catch (error) {
    return fail(`Failed to read automations.json: ${String(error)}`)
  }
  const { config, errors } = validateAutomationsConfig(content)
  if (!config) return fail(`automations.json is invalid: ${errors.join('; ')}`)
  // The file groups matchers by event. Here each becomes an entry of its own that carries its
  // event, by which the import finds the list to put it in.
  return Object.entries(config.automations).flatMap(([event, matchers]) =>
    matchers.map((matcher) => {
      // A missing or empty id is replaced by a new one, set on both the entry and its matcher so
      // that the two agree. It is not written back to the workspace's file.
      const id = matcher.id || generateShortId()
      return { id, ...(matcher.name && { name: matcher.name }), event, matcher: { ...matcher, id } }
    }),
  )
}

function selectAutomations(
  all: AutomationEntry[],
  selectors: string[],
  warnings: string[],
): AutomationEntry[] {
  // A set of the entries themselves, so an automation picked once by id and once by name is
  // exported once. The order is that of the selectors.
  const chosen = new Set<AutomationEntry>()
  for (const selector of selectors) {
    const matching = all.filter(({ id, name }) => id === selector || name === selector)
    if (matching.length === 0) warnings.push(`Automation selector '${selector}' did not match any automation`)
    // Two automations named "Daily" are both taken for the selector "Daily", with a warning that
    // it matched 2. No such warning comes when one of the matches has the selector as its id.
    if (matching.length > 1 && !matching.some(({ id }) => id === selector)) {
      warnings.push(`Automation name '${selector}' matched ${matching.length} automations`)
    }
    for (const entry of matching) chosen.add(entry)
  }
  return [...chosen]
}

function sanitizeAutomationMatcher(
  original: AutomationMatcher,
  label: string,
  warnings: string[],
): AutomationMatcher {
  const matcher = structuredClone(original)
  for (const action of matcher.actions) {
    if (action.type !== 'webhook') continue
    const webhook = action as WebhookAction
    if (webhook.auth) {
      delete webhook.auth
      warnings.push(`Automation '${label}': stripped webhook auth credentials`)
    }
    // Object.entries makes its list before the loop starts, so deleting headers on the way skips
    // none of them.
    for (const [name, value] of Object.entries(webhook.headers ?? {})) {
      if (!isSecretName(name) || isTemplatedValue(value)) continue
      delete webhook.headers![name]
      warnings.push(`Automation '${label}': stripped webhook header '${name}'`)
    }
    // Runs after the loop, so that a webhook whose last header was stripped is left with no
    // headers field rather than an empty one.
    if (webhook.headers && Object.keys(webhook.headers).length === 0) delete webhook.headers
    hideSecretsIn(webhook, ['url', 'body'], (key) =>
      warnings.push(`Automation '${label}': hid a secret in the webhook's ${key}`),
    )
  }
  return matcher
}
