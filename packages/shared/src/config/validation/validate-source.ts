import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import { EntityColorSchema } from '../../colors/entity-color-schema'
import { getSourcePath } from '../../sources/source-paths'
import { SOURCE_SLUG_REGEX } from '../../sources/source-slug'
import { readJsonFileSync } from '../../utils/json-files'
import { getWorkspaceSourcesPath } from '../workspace-paths'
import { checkJsonText, checkValue, listFolderNames, reasonOf } from './check-file'
import { errorIssue, mergeResults, resultOfIssues, warningIssue } from './validation-result'
import type { ValidationResult } from './validation-types'

// The checks of a record name its file without the folder: a record may have none yet.
const FILE = 'config.json'

const TextMap = z.record(z.string(), z.string())
const Texts = z.array(z.string())
const Timestamp = z.int().nonnegative()

export const SourceTypeSchema = z.enum(['mcp', 'api', 'local'])

export const SourceBrandSchema = z.object({ color: EntityColorSchema.optional() })

export const McpSourceConfigSchema = z
  .object({
    transport: z.enum(['http', 'sse', 'stdio']).optional(),
    url: z.url().optional(),
    authType: z.enum(['oauth', 'bearer', 'none']).optional(),
    clientId: z.string().optional(),
    command: z.string().optional(),
    args: Texts.optional(),
    env: TextMap.optional(),
    headers: TextMap.optional(),
    headerNames: Texts.optional(),
  })
  .refine((mcp) => (mcp.transport === 'stdio' ? !!mcp.command : !!mcp.url && !!mcp.authType), {
    message: 'MCP config requires either (url + authType) for HTTP/SSE or (command) for stdio transport',
  })

export const ApiOAuthConfigSchema = z.object({
  authorizationUrl: z.url(),
  tokenUrl: z.url(),
  clientId: z.string().min(1),
  clientSecret: z.string().optional(),
  scopes: Texts.optional(),
  audience: z.string().optional(),
  extraParams: TextMap.optional(),
})

export const ApiSourceConfigSchema = z.object({
  baseUrl: z.url(),
  authType: z.enum(['bearer', 'header', 'query', 'basic', 'oauth', 'none']),
  headerName: z.string().optional(),
  headerNames: Texts.optional(),
  queryParam: z.string().optional(),
  authScheme: z.string().optional(),
  defaultHeaders: TextMap.optional(),
  testEndpoint: z
    .object({
      method: z.enum(['GET', 'POST']),
      path: z.string(),
      body: z.record(z.string(), z.unknown()).optional(),
      headers: TextMap.optional(),
    })
    .optional(),
  googleService: z
    .enum(['gmail', 'calendar', 'drive', 'docs', 'sheets', 'youtube', 'searchconsole'])
    .optional(),
  googleScopes: Texts.optional(),
  googleOAuthClientId: z.string().optional(),
  googleOAuthClientSecret: z.string().optional(),
  slackService: z.enum(['messaging', 'channels', 'users', 'files', 'full']).optional(),
  slackUserScopes: Texts.optional(),
  microsoftService: z.enum(['outlook', 'microsoft-calendar', 'onedrive', 'teams', 'sharepoint']).optional(),
  microsoftScopes: Texts.optional(),
  oauth: ApiOAuthConfigSchema.optional(),
})

export const LocalSourceConfigSchema = z.object({ path: z.string().min(1), format: z.string().optional() })

export const FolderSourceConfigSchema = z
  .object({
    id: z.string().min(1),
    name: z.string().min(1),
    slug: z
      .string()
      .regex(SOURCE_SLUG_REGEX, 'Slug must be lowercase alphanumeric segments separated by single hyphens'),
    enabled: z.boolean(),
    provider: z.string().min(1),
    type: SourceTypeSchema,
    mcp: McpSourceConfigSchema.optional(),
    api: ApiSourceConfigSchema.optional(),
    local: LocalSourceConfigSchema.optional(),
    brand: SourceBrandSchema.optional(),
    isAuthenticated: z.boolean().optional(),
    lastTestedAt: Timestamp.optional(),
    createdAt: Timestamp.optional(),
    updatedAt: Timestamp.optional(),
  })
  .refine((source) => source[source.type] !== undefined, {
    message: 'Config must include type-specific configuration (mcp, api, or local)',
  })

export function validateSourceConfig(config: unknown): ValidationResult {
  return checkValue(config, FILE, FolderSourceConfigSchema)
}

export function validateSourceConfigContent(text: string): ValidationResult {
  return checkJsonText(text, FILE, FolderSourceConfigSchema)
}

export function getSourceValidationFile(slug: string): string {
  return SOURCE_SLUG_REGEX.test(slug) ? `sources/${slug}/config.json` : 'sources/<invalid>/config.json'
}

export function validateSource(workspaceRoot: string, slug: string): ValidationResult {
  const file = getSourceValidationFile(slug)
  let folder: string
  try {
    folder = getSourcePath(workspaceRoot, slug)
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', reasonOf(error))])
  }
  if (!existsSync(folder)) {
    return resultOfIssues([errorIssue(file, '', `Source folder '${slug}' does not exist`)])
  }
  const configPath = join(folder, 'config.json')
  if (!existsSync(configPath)) {
    return resultOfIssues([
      errorIssue(file, '', 'config.json not found', 'Create a config.json file in the source folder'),
    ])
  }
  let config: unknown
  try {
    config = readJsonFileSync(configPath)
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', `Invalid JSON: ${reasonOf(error)}`)])
  }
  const result = validateSourceConfig(config)
  if (existsSync(join(folder, 'guide.md'))) return result
  const guideIssue = warningIssue(
    `sources/${slug}/guide.md`,
    '',
    'guide.md not found (recommended for usage guidelines)',
  )
  return mergeResults([result, resultOfIssues([guideIssue])])
}

export function validateAllSources(workspaceRoot: string): ValidationResult {
  const folder = getWorkspaceSourcesPath(workspaceRoot)
  if (!existsSync(folder)) {
    return resultOfIssues([
      warningIssue('sources/', '', 'Sources directory does not exist (no sources configured)'),
    ])
  }
  const names = listFolderNames(folder)
  if (names.length === 0) return resultOfIssues([warningIssue('sources/', '', 'No sources configured')])
  return mergeResults(
    names.map((name) =>
      SOURCE_SLUG_REGEX.test(name)
        ? validateSource(workspaceRoot, name)
        : resultOfIssues([
            warningIssue(
              `sources/${name}/config.json`,
              '',
              `Source '${name}' has invalid slug format, skipping source validation`,
            ),
          ]),
    ),
  )
}
