import { debug } from '@lumet/core/scoped-logger'
import { FEATURE_FLAGS } from '../../config/feature-flags'
import { getLumetDadudReadOnlyBashPatterns } from './cli-domains'
import {
  validateRegex,
  type ApiEndpointRule,
  type BlockedCommandHint,
  type ParsedPermissionsConfig,
} from './permission-file'

export interface ReadOnlyBashPattern {
  regex: RegExp
  /** As it is written in the file, for people and agents. */
  source: string
  comment?: string
}

export interface CompiledBlockedCommandHint extends BlockedCommandHint {
  whenNotMatchingRegex?: RegExp
}

/** All that the permission files allow while the agent plans. Shared: nobody changes it. */
export interface MergedPermissionsConfig {
  blockedTools: ReadonlySet<string>
  readOnlyBashPatterns: readonly ReadOnlyBashPattern[]
  /** Over whole tool names, `mcp__<server>__<tool>`. */
  readOnlyMcpPatterns: readonly RegExp[]
  allowedApiEndpoints: readonly {
    method: ApiEndpointRule['method']
    pathPattern: RegExp
    /** Without one, the rule is for all REST sources. */
    sourceSlug?: string
  }[]
  allowedWritePaths: readonly string[]
  blockedCommandHints: readonly CompiledBlockedCommandHint[]
  /** Told to the agent, so that it can read what is allowed. */
  permissionPaths?: { workspacePath: string; appDefaultPath: string; docsPath: string }
}

/** The tools that write files; Plan mode lets them only into the session's own folders. */
export const FILE_WRITE_TOOLS: ReadonlySet<string> = new Set(['Write', 'Edit', 'MultiEdit', 'NotebookEdit'])

/** What holds without any permission file. */
export const SAFE_MODE_CONFIG: MergedPermissionsConfig = {
  blockedTools: FILE_WRITE_TOOLS,
  readOnlyBashPatterns: [],
  readOnlyMcpPatterns: [],
  allowedApiEndpoints: [],
  allowedWritePaths: [],
  blockedCommandHints: [],
}

export interface PermissionLayer {
  file: ParsedPermissionsConfig
  /** Set for a source's own file, whose rules reach its own tools only. */
  sourceSlug?: string
}

function compile(pattern: string): RegExp[] {
  const regex = validateRegex(pattern)
  if (!regex) debug(`[Permissions] Invalid pattern, skipping: ${pattern}`)
  return regex ? [regex] : []
}

/** A `^` at its start stands for the start of the tool's own name. */
function compileSourcePattern(slug: string, pattern: string): RegExp[] {
  // One that closes a group it never opened would reach beyond its source.
  if (!validateRegex(pattern)) return compile(pattern)
  return compile(
    pattern.startsWith('^') ? `^mcp__${slug}__(?:${pattern.slice(1)})` : `^mcp__${slug}__.*(?:${pattern})`,
  )
}

export function compileBlockedCommandHint(hint: BlockedCommandHint): CompiledBlockedCommandHint[] {
  const command = hint.command.trim().toLowerCase()
  if (!command) return []
  if (!hint.whenNotMatching) return [{ ...hint, command }]
  return compile(hint.whenNotMatching).map((regex) => ({ ...hint, command, whenNotMatchingRegex: regex }))
}

/** Patterns for the app's command-line tool count only where the agent is to use it. */
export function shouldCompileBashPattern(pattern: string): boolean {
  return FEATURE_FLAGS.rozavUvorarCli || !pattern.startsWith('^lumet-dadud')
}

/** Each layer adds to those before it; none takes anything away. */
export function mergePermissions(
  layers: readonly PermissionLayer[],
  permissionPaths: MergedPermissionsConfig['permissionPaths'],
): MergedPermissionsConfig {
  const files = layers.map(({ file }) => file)
  return {
    blockedTools: new Set([
      ...FILE_WRITE_TOOLS,
      ...layers.flatMap(({ file, sourceSlug }) =>
        sourceSlug
          ? file.blockedTools.map((name) => `mcp__${sourceSlug}__${name.replace(/^mcp__.+?__/, '')}`)
          : file.blockedTools,
      ),
    ]),
    readOnlyBashPatterns: [
      ...files.flatMap((file) => file.allowedBashPatterns),
      ...getLumetDadudReadOnlyBashPatterns(),
    ]
      .filter(({ pattern }) => shouldCompileBashPattern(pattern))
      .flatMap(({ pattern, comment }) =>
        compile(pattern).map((regex) => ({ regex, source: pattern, ...(comment && { comment }) })),
      ),
    readOnlyMcpPatterns: layers.flatMap(({ file, sourceSlug }) =>
      file.allowedMcpPatterns.flatMap((pattern) =>
        sourceSlug ? compileSourcePattern(sourceSlug, pattern) : compile(pattern),
      ),
    ),
    allowedApiEndpoints: layers.flatMap(({ file, sourceSlug }) =>
      file.allowedApiEndpoints.flatMap(({ method, path }) =>
        compile(path).map((pathPattern) => ({ method, pathPattern, sourceSlug })),
      ),
    ),
    allowedWritePaths: files.flatMap((file) => file.allowedWritePaths),
    blockedCommandHints: files
      .flatMap((file) => file.blockedCommandHints)
      .flatMap((hint) => compileBlockedCommandHint(hint)),
    permissionPaths,
  }
}
