/*
 * Declares with Zod which source configurations are valid. Schemas for the MCP, API and local
 * blocks are nested into FolderSourceConfigSchema, the only one exported. Single fields are
 * checked where they are declared, while rules that span several fields are refinements with a
 * message of their own.
 */
import * as z from 'zod'
import { EntityColorSchema } from '../colors/entity-color-schema'
import { SOURCE_SLUG_REGEX } from './source-slug'

const TextMap = z.record(z.string(), z.string())
const Texts = z.array(z.string())
/**
 * Whole numbers from zero up: 0 passes, 1.5 and -1 fail.
 */
const Timestamp = z.int().nonnegative()

const SourceTypeSchema = z.enum(['mcp', 'api', 'local'])

const SourceBrandSchema = z.object({ color: EntityColorSchema.optional() })

/**
 * Each field is optional by itself, as what is required depends on the transport. With stdio a
 * non-empty command is enough; with http, sse or no transport at all, both url and authType must
 * be there. So a url alone fails, and the same url with authType none passes.
 */
const McpSourceConfigSchema = z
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

/**
 * Both addresses and a non-empty clientId are required once the block is there; the secret may be
 * left out.
 */
const ApiOAuthConfigSchema = z.object({
  authorizationUrl: z.url(),
  tokenUrl: z.url(),
  clientId: z.string().min(1),
  clientSecret: z.string().optional(),
  scopes: Texts.optional(),
  audience: z.string().optional(),
  extraParams: TextMap.optional(),
})

const ApiSourceConfigSchema = z.object({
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

const LocalSourceConfigSchema = z.object({ path: z.string().min(1), format: z.string().optional() })

/**
 * The block named by type must be present, but blocks of other types may stand beside it and are
 * still checked. For example, type api with only an mcp block fails, while type api with both
 * passes if both are valid.
 */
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
