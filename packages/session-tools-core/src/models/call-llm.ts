/*
 * Lets an agent put a question to a second model, with files from disk and a wanted form of the
 * answer. The handler has buildCallLlmRequest check the arguments and gather the files, sends the
 * request through the session's queryFn, and turns the result into text. Input errors and query
 * errors are caught apart, so that only the latter are told as a failed call. A model that was
 * filled in by default may be dropped for a second try.
 */
import { escapeHtml } from '@lumet/core/escape-html'
import type { EngineModel, LlmQueryRequest, LlmQueryResult } from '@lumet/shared/dadud/core/agent-types'
import * as z from 'zod'
import { plainErrorResponse, sessionTool, successResponse } from '../session-tool'
import { AttachmentSchema, processAttachment } from './attached-text'
import { findModelId } from './find-model'
import { OUTPUT_FORMATS } from './output-formats'

const MAX_ATTACHMENTS = 20
/**
 * Counts the bytes of all attachments together, after ranges have been cut out.
 */
const MAX_TOTAL_BYTES = 2_000_000

export const CallLlmSchema = z.object({
  prompt: z.string().min(1, 'Prompt cannot be empty').describe('Instructions for the LLM'),
  attachments: z
    .array(AttachmentSchema)
    .max(MAX_ATTACHMENTS)
    .optional()
    .describe(
      `File paths on disk (max ${MAX_ATTACHMENTS}). NOT for inline text — put text in prompt instead. Use {path, startLine, endLine} for large files.`,
    ),
  model: z.string().optional().describe('Model ID or short name. Defaults to a fast model.'),
  systemPrompt: z.string().optional().describe('Optional system prompt'),
  maxTokens: z.int().min(1).max(64_000).optional().describe('Max output tokens (1-64000). Defaults to 4096'),
  temperature: z.number().min(0).max(1).optional().describe('Sampling temperature 0-1'),
  outputFormat: z
    .enum(Object.keys(OUTPUT_FORMATS) as (keyof typeof OUTPUT_FORMATS)[])
    .optional()
    .describe('Predefined output format'),
  outputSchema: z
    .object({
      type: z.literal('object'),
      properties: z.record(z.string(), z.unknown()),
      required: z.array(z.string()).optional(),
    })
    .optional()
    .describe('Custom JSON Schema for structured output'),
})

export const callLlm = sessionTool({
  name: 'call_llm',
  description: `Invoke a secondary LLM for focused subtasks. Use for:
- Cost optimization: use a smaller model for simple tasks (summarization, classification)
- Structured output: JSON schema compliance via native backend support
- Parallel processing: call multiple times in one message - all run simultaneously
- Context isolation: process content without polluting main context

Put text/content directly in the 'prompt' parameter. Do NOT pass inline text via attachments.
Only use 'attachments' for existing file paths on disk - the tool loads file content automatically.
For large files (>2000 lines), use {path, startLine, endLine} to select a portion.`,
  inputSchema: CallLlmSchema,
  readOnly: true,
  failure: 'call_llm failed',
  async handler(context, args) {
    const { queryFn } = context.callbacks
    let request: LlmQueryRequest
    try {
      // Without a query function the call ends here, before any file is read.
      if (!queryFn) {
        throw new Error(
          'No authentication configured for call_llm.\n\nSign in with your AI provider to use this tool.',
        )
      }
      const { sessionPath, callbacks, signal } = context
      const models = callbacks.listModelsFn?.()
      const smallModel = callbacks.getSmallModelFn?.()
      request = await buildCallLlmRequest(args, { sessionPath, models, smallModel, signal })
    } catch (error) {
      // These messages already tell what to change, so they go out without a prefix.
      return plainErrorResponse((error as Error).message)
    }
    try {
      // The small model is only guessed by its name, and may be none to talk with.
      const answer = queryFn(request).catch((error: unknown) => {
        // The second try is only for a default model. A model that the agent named must not be
        // swapped silently, a request without one would just be repeated, and an aborted call has
        // to stay stopped.
        if (args.model || !request.model || context.signal?.aborted) throw error
        return queryFn({ ...request, model: undefined })
      })
      // The await has to stand inside the try block, or a rejected query would slip past the catch
      // below.
      return successResponse(describeAnswer(await answer))
    } catch (error) {
      return plainErrorResponse(`call_llm failed: ${(error as Error).message}`)
    }
  },
})

interface CallLlmOptions {
  /** In which files are meant that are named without a folder. */
  sessionPath: string
  /**
   * With none given, a named model is passed on unchecked, because there is nothing to compare it
   * with.
   */
  models?: Pick<EngineModel, 'id' | 'name' | 'shortName'>[]
  /** Asked when the agent names none. Without it, the session's own model is. */
  smallModel?: string
  signal?: AbortSignal
}

/** What it throws tells the model how to ask better. */
export async function buildCallLlmRequest(
  args: z.infer<typeof CallLlmSchema>,
  { sessionPath, models = [], smallModel, signal }: CallLlmOptions,
): Promise<LlmQueryRequest> {
  const { prompt, attachments = [], model, systemPrompt, outputFormat, outputSchema } = args
  // The schema lets a prompt of mere spaces through, so it is trimmed and checked here.
  if (!prompt.trim()) throw new Error('Prompt is required and cannot be empty.')
  if (outputFormat && outputSchema) {
    throw new Error(`Cannot use both outputFormat and outputSchema.

Options:
1. Use outputFormat for predefined schemas (summary, classification, etc.)
2. Use outputSchema for custom JSON Schema`)
  }
  // An unknown name throws here, before any file is read. If there is neither a name nor a small
  // model, the request carries no model at all.
  const modelId = model ? findModelId(model, models) : smallModel
  const files = await readAttachments(attachments, sessionPath)
  const schema = outputSchema ?? (outputFormat && OUTPUT_FORMATS[outputFormat])
  // Files come before the prompt, with blank lines between them. Keys with nothing to say are left
  // out, but temperature is set plainly: 0 is a valid value that a check with && would drop.
  return {
    prompt: [...files, prompt].join('\n\n'),
    ...(systemPrompt && { systemPrompt }),
    ...(modelId && { model: modelId }),
    maxTokens: args.maxTokens,
    temperature: args.temperature,
    ...(schema && { outputSchema: schema }),
    ...(signal && { signal }),
  }
}

/**
 * Reads the files one after another, so that the blocks keep the order of the list and reading
 * stops at the first failure or once the total is too large.
 */
async function readAttachments(
  attachments: z.infer<typeof AttachmentSchema>[],
  folder: string,
): Promise<string[]> {
  const blocks: string[] = []
  let total = 0
  for (const [index, attachment] of attachments.entries()) {
    // The position is counted from 1, which tells apart several attachments of the same file.
    const { name, text, bytes } = await processAttachment(attachment, folder).catch((error: Error) => {
      throw new Error(`Attachment ${index + 1}: ${error.message}`, { cause: error })
    })
    total += bytes
    // Exactly 2,000,000 bytes still pass. The file that goes over the limit has been read by then,
    // but those behind it are not.
    if (total > MAX_TOTAL_BYTES) {
      throw new Error(`Total attachment size exceeds ${MAX_TOTAL_BYTES / 1_000_000}MB limit.

Options:
1. Use line ranges to reduce content: {path: "...", startLine: X, endLine: Y}
2. Split into multiple call_llm calls
3. Remove some attachments`)
    }
    // The name stands in an attribute, so a&b.txt is written as a&amp;b.txt there.
    blocks.push(`<file path="${escapeHtml(name)}">\n${text}\n</file>`)
  }
  return blocks
}

/**
 * A warning means that the answer may have stopped early, so it is put before the text. Empty text
 * gets a placeholder either way, so that the agent never sees a blank answer.
 */
function describeAnswer({ text, warning }: LlmQueryResult): string {
  if (!warning) return text || '(Model returned empty response)'
  return `[Partial result — ${warning}]\n\n${text || '(no text produced before stop)'}`
}
