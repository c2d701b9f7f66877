/*
 * Checks the app's `config.json` in two stages: a zod schema for the shape, then referenceIssues
 * for ids and slugs that must agree with each other across the file. validateConfig hands both to
 * the shared file check, together with the issue to report when there is no file. That issue is an
 * error here, whereas missing preferences or tool icons only give a warning.
 */
import { join } from 'node:path'
import * as z from 'zod'
import { THINKING_LEVEL_IDS } from '../../dadud/thinking-level'
import { getConfigDir } from '../user-folder'
import { checkFile, checkJsonText, findRepeats } from './check-file'
import { errorIssue, warningIssue } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

const FILE = 'config.json'

/**
 * Unknown keys raise no issue in a plain z.object, so a workspace entry may carry more fields than
 * these.
 */
const WorkspaceSchema = z.object({
  id: z.string().min(1),
  name: z.string().min(1),
  slug: z.string().optional(),
  createdAt: z.int().positive(),
  sessionId: z.string().optional(),
  iconUrl: z.string().optional(),
})

const LlmProviderTypeSchema = z.literal('orvan')
const LlmAuthTypeSchema = z.literal('none')

/** No kind of custom endpoint is supported, so a connection that names one is refused. */
const CustomEndpointSchema = z.object({ api: z.never(), supportsImages: z.boolean().optional() })

/**
 * Loose, so further fields of a connection are accepted and kept in the parsed value. The two
 * literals above still refuse any other provider or auth type.
 */
const LlmConnectionSchema = z.looseObject({
  slug: z.string().min(1),
  name: z.string().min(1),
  providerType: LlmProviderTypeSchema,
  authType: LlmAuthTypeSchema,
  baseUrl: z.string().optional(),
  models: z.array(z.union([z.string(), z.looseObject({ id: z.string() })])).optional(),
  defaultModel: z.string().optional(),
  modelSelectionMode: z.enum(['automaticallySyncedFromProvider', 'userDefined3Tier']).optional(),
  customEndpoint: CustomEndpointSchema.optional(),
  createdAt: z.number(),
})

/**
 * The two active ids may be null but not left out: a file without the key `activeSessionId` fails,
 * one with null passes.
 */
const StoredConfigSchema = z.object({
  workspaces: z.array(WorkspaceSchema),
  activeWorkspaceId: z.string().nullable(),
  activeSessionId: z.string().nullable(),
  llmConnections: z.array(LlmConnectionSchema).optional(),
  defaultLlmConnection: z.string().optional(),
  // "think" is the older name of "medium".
  defaultThinkingLevel: z.enum([...THINKING_LEVEL_IDS, 'think']).optional(),
})

export function validateConfig(): ValidationResult {
  return checkFile(
    join(getConfigDir(), FILE),
    FILE,
    errorIssue(FILE, '', 'Config file does not exist', 'Run setup to create initial configuration'),
    (text) => checkJsonText(text, FILE, StoredConfigSchema, referenceIssues),
    'Invalid JSON',
  )
}

function referenceIssues(config: z.infer<typeof StoredConfigSchema>): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  const { workspaces, activeWorkspaceId, llmConnections, defaultLlmConnection } = config
  // A null id means that no workspace is active. An id beside an empty workspace list is let
  // through as well: 'w1' with `[]` gives no issue, 'w1' with only 'w2' listed gives an error.
  if (
    activeWorkspaceId &&
    workspaces.length > 0 &&
    !workspaces.some((workspace) => workspace.id === activeWorkspaceId)
  ) {
    issues.push(
      errorIssue(
        FILE,
        'activeWorkspaceId',
        `Active workspace ID '${activeWorkspaceId}' does not exist in workspaces array`,
        'Set activeWorkspaceId to an existing workspace ID or null',
      ),
    )
  }
  // A default connection is compared only with a list that is present. An empty list counts as
  // present, so a default named beside it gets the warning below.
  if (!llmConnections) return issues
  for (const { id, index } of findRepeats(llmConnections, (connection) => connection.slug)) {
    issues.push(
      errorIssue(
        FILE,
        `llmConnections[${index}].slug`,
        `Duplicate connection slug '${id}'`,
        'Each connection must have a unique slug',
      ),
    )
  }
  // A default that points nowhere is a warning, while an unknown active workspace above is an
  // error.
  if (
    defaultLlmConnection &&
    !llmConnections.some((connection) => connection.slug === defaultLlmConnection)
  ) {
    issues.push(
      warningIssue(
        FILE,
        'defaultLlmConnection',
        `Default LLM connection '${defaultLlmConnection}' does not exist in llmConnections array`,
        'Set defaultLlmConnection to an existing connection slug',
      ),
    )
  }
  return issues
}
