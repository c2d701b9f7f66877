import { PERMISSION_MODE_ORDER } from '@lumet/shared/dadud/permission-mode'
import { THINKING_LEVEL_IDS } from '@lumet/shared/dadud/thinking-level'
import * as z from 'zod'
import { namedFiles } from '../files/named-files'
import { plainErrorResponse, sessionTool, successResponse } from '../session-tool'

const text = (description: string) => z.string().optional().describe(description)
const texts = (description: string) => z.array(z.string()).optional().describe(description)

export const spawnSession = sessionTool({
  name: 'spawn_session',
  description: `Create a new session that runs independently with its own prompt, connection, model, and sources.

Use this to delegate tasks to parallel sessions — research, analysis, drafts, or any work that benefits from separate context.

Call with help=true first to discover available connections, models, and sources.
When spawning, the 'prompt' parameter is required.

Optional overrides: model, llmConnection, thinkingLevel, enabledSourceSlugs, labels, workingDirectory. Omitted fields inherit from the spawning session or the workspace default. The new session always has your permission mode: say in the prompt what it must not change.

thinkingLevel is silently ignored on non-reasoning models (e.g. gpt-4o, gemini-2.5-flash) — the SDK drops the reasoning param rather than erroring.

The spawned session appears in the session list and runs fire-and-forget.
Only use 'attachments' for existing file paths on disk — the tool reads them automatically.`,
  inputSchema: z.object({
    help: z
      .boolean()
      .optional()
      .describe('If true, returns available connections, models and sources instead of creating a session'),
    prompt: text('Instructions for the new session (required unless help is true)'),
    name: text('Session name'),
    llmConnection: text('Connection slug'),
    model: text('Model ID override'),
    enabledSourceSlugs: texts('Slugs of the sources to enable in the new session'),
    permissionMode: z
      .enum(PERMISSION_MODE_ORDER)
      .optional()
      .describe('Not applied: the new session has yours'),
    thinkingLevel: z
      .enum(THINKING_LEVEL_IDS)
      .optional()
      .describe('Reasoning level. Omit for the workspace default. Ignored by models without reasoning'),
    labels: texts('Labels of the new session'),
    workingDirectory: text('Working directory of the new session'),
    attachments: namedFiles,
  }),
  failure: 'spawn_session failed',
  async handler({ callbacks: { spawnSessionFn } }, request) {
    if (!spawnSessionFn) return plainErrorResponse('spawn_session is not available in this context.')
    try {
      return successResponse(JSON.stringify(await spawnSessionFn(request), null, 2))
    } catch (error) {
      return plainErrorResponse(`spawn_session failed: ${(error as Error).message}`)
    }
  },
})
