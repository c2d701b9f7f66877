import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import * as z from 'zod'
import { getConfigDir } from '../../config/user-folder'
import { getSourcePath } from '../../sources/source-paths'
import { safeJsonParse } from '../../utils/json-files'

const PatternSchema = z.union([z.string(), z.object({ pattern: z.string(), comment: z.string().optional() })])

const ApiEndpointRuleSchema = z.object({
  method: z.enum(['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD', 'OPTIONS']),
  /** A regular expression over the path of the request. */
  path: z.string(),
  comment: z.string().optional(),
})

const BlockedCommandHintSchema = z.object({
  command: z.string(),
  reason: z.string(),
  context: z.string().optional(),
  tryInstead: z.array(z.string()).optional(),
  example: z.string().optional(),
  /** A regular expression: the hint is for commands that it does not match. */
  whenNotMatching: z.string().optional(),
})

/** What the agent may do while it plans: one file for the app, one for a workspace, one for a source. */
export const PermissionsConfigSchema = z.object({
  /** A date, by which newer rules that come with the app reach an older file. */
  version: z.string().optional(),
  allowedBashPatterns: z.array(PatternSchema).optional(),
  allowedMcpPatterns: z.array(PatternSchema).optional(),
  allowedApiEndpoints: z.array(ApiEndpointRuleSchema).optional(),
  /** Glob patterns, unlike the others. */
  allowedWritePaths: z.array(PatternSchema).optional(),
  blockedTools: z.array(PatternSchema).optional(),
  blockedCommandHints: z.array(BlockedCommandHintSchema).optional(),
})

export type PermissionPattern = z.infer<typeof PatternSchema>
export type ApiEndpointRule = z.infer<typeof ApiEndpointRuleSchema>
export type BlockedCommandHint = z.infer<typeof BlockedCommandHintSchema>
export type PermissionsConfigFile = z.infer<typeof PermissionsConfigSchema>

export function getAppPermissionsDir(): string {
  return join(getConfigDir(), 'permissions')
}

export function getWorkspacePermissionsPath(workspaceRoot: string): string {
  return join(workspaceRoot, 'permissions.json')
}

/** Throws for a slug that is no plain folder name. */
export function getSourcePermissionsPath(workspaceRoot: string, sourceSlug: string): string {
  return join(getSourcePath(workspaceRoot, sourceSlug), 'permissions.json')
}

export function validateRegex(pattern: string): RegExp | null {
  try {
    return new RegExp(pattern)
  } catch {
    return null
  }
}

export function patternText(pattern: PermissionPattern): string {
  return typeof pattern === 'string' ? pattern : pattern.pattern
}

/** One text for each regular expression that does not compile: its place, a colon and what is wrong. */
export function validatePermissionsConfig(config: PermissionsConfigFile): string[] {
  const expressions = [
    ...(config.allowedBashPatterns ?? []).map(
      (pattern, i) => [`allowedBashPatterns[${i}]`, patternText(pattern)] as const,
    ),
    ...(config.allowedMcpPatterns ?? []).map(
      (pattern, i) => [`allowedMcpPatterns[${i}]`, patternText(pattern)] as const,
    ),
    ...(config.allowedApiEndpoints ?? []).map(
      (rule, i) => [`allowedApiEndpoints[${i}].path`, rule.path] as const,
    ),
    ...(config.blockedCommandHints ?? []).map(
      (hint, i) => [`blockedCommandHints[${i}].whenNotMatching`, hint.whenNotMatching ?? ''] as const,
    ),
  ]
  return expressions
    .filter(([, expression]) => !validateRegex(expression))
    .map(([place, expression]) => `${place}: Invalid regex pattern: ${expression}`)
}

/** A permission file with every list present and every pattern in one form. */
export interface ParsedPermissionsConfig {
  allowedBashPatterns: { pattern: string; comment?: string }[]
  allowedMcpPatterns: string[]
  allowedApiEndpoints: ApiEndpointRule[]
  allowedWritePaths: string[]
  blockedTools: string[]
  blockedCommandHints: BlockedCommandHint[]
}

/** A text that is no permission file allows nothing. */
export function parsePermissionsJson(text: string): ParsedPermissionsConfig {
  let file: PermissionsConfigFile = {}
  try {
    const parsed = PermissionsConfigSchema.safeParse(safeJsonParse(text))
    if (parsed.success) file = parsed.data
    else {
      debug('[SafeMode] Validation errors:', parsed.error.issues)
      for (const issue of parsed.error.issues)
        debug(`[SafeMode]   - ${issue.path.join('.')}: ${issue.message}`)
    }
  } catch (error) {
    debug('[SafeMode] JSON parse error:', error)
  }
  return {
    allowedBashPatterns: (file.allowedBashPatterns ?? []).map((pattern) =>
      typeof pattern === 'string' ? { pattern } : pattern,
    ),
    allowedMcpPatterns: (file.allowedMcpPatterns ?? []).map(patternText),
    allowedApiEndpoints: file.allowedApiEndpoints ?? [],
    allowedWritePaths: (file.allowedWritePaths ?? []).map(patternText),
    blockedTools: (file.blockedTools ?? []).map(patternText),
    blockedCommandHints: file.blockedCommandHints ?? [],
  }
}
