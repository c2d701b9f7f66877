/*
 * Handles text that is too long for the model: it saves the whole text to a file and returns a
 * message with the path, the end of the text, and a summary or preview. The length is estimated
 * first, and short text leaves at once with `undefined`. Saving comes before summarizing, so a
 * summary is only requested once the full data is on disk. Failures of either step are logged and
 * lead to a plainer message, not to an exception.
 */
import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { debug } from '@lumet/core/scoped-logger'
import { fileTimestamp, sanitizeFilename, saveLargeResponse } from './result-files'

const TOKEN_LIMIT = 15_000
/**
 * In estimated tokens, as the limit above: 400,000 characters are the most that a summary is asked
 * for. The three lengths below count characters.
 */
const MAX_SUMMARIZATION_INPUT = 100_000
const PREVIEW_LENGTH = 2_000
const END_LENGTH = 500
const MAX_INTENT_LENGTH = 500

/** Gives nothing where it has no summary. */
export type SummarizeCallback = (prompt: string) => Promise<string | undefined>

export interface LargeResponseContext {
  toolName: string
  /** The arguments of the call. */
  input?: Record<string, unknown>
  /** What the model wants with it, in its own words. */
  intent?: string
}

/**
 * Takes four characters for a token and rounds up, so 60,001 characters give 15,001. Cheap enough
 * to run on every result.
 */
function estimateTokens(text: string): number {
  return Math.ceil(text.length / 4)
}

function describeInput(input: unknown): string {
  if (!input) return 'No specific parameters provided.'
  // `JSON.stringify` throws on circular references and on BigInt values; the prompt then goes
  // without the parameters.
  try {
    return `Request parameters: ${JSON.stringify(input)}`
  } catch {
    return 'Request parameters: [non-serializable input]'
  }
}

function buildSummarizationPrompt(text: string, { toolName, input, intent }: LargeResponseContext): string {
  return [
    'You are summarizing a tool result that was too large to fit in context.',
    '',
    `Tool: ${toolName}`,
    '',
    describeInput(input),
    '',
    ...(intent ? [`The AI assistant's goal: "${intent.slice(0, MAX_INTENT_LENGTH)}"`] : []),
    '',
    '',
    'Your task:',
    '1. Extract the MOST RELEVANT information based on the stated goal or request above',
    '2. Preserve key data points, IDs, URLs, and actionable information that relate to the goal',
    '3. Summarize long text content but keep essential details needed to complete the task',
    '4. Format the output cleanly for the AI assistant to use',
    '',
    'Tool result to summarize:',
    text,
    '',
    'Provide a concise but comprehensive summary that captures the essential information needed to accomplish the stated goal.',
  ].join('\n')
}

async function summarizeText(
  text: string,
  context: LargeResponseContext,
  summarize: SummarizeCallback | undefined,
): Promise<string | undefined> {
  if (!summarize || estimateTokens(text) > MAX_SUMMARIZATION_INPUT) return undefined
  try {
    // The `await` is needed: without it a rejected promise would leave the `try` before the
    // `catch` could turn it into "no summary".
    return await summarize(buildSummarizationPrompt(text, context))
  } catch (error) {
    debug('[large-results] No summary:', error)
    return undefined
  }
}

/** For a text too long for the model: where it was saved, with a summary or its beginning. Else nothing. */
export async function handleLargeResponse(
  text: string,
  sessionPath: string,
  context: LargeResponseContext,
  summarize?: SummarizeCallback,
): Promise<string | undefined> {
  const tokens = estimateTokens(text)
  if (tokens <= TOKEN_LIMIT) return undefined
  // Built before the save, because it is needed both when that fails and when there is no summary.
  const preview = `Preview:\n${cutText(text, PREVIEW_LENGTH)}...`
  const tooLarge = `[Response too large (~${tokens} tokens)]`
  let file: ReturnType<typeof saveLargeResponse>
  try {
    const name = `${fileTimestamp('millisecond')}_${sanitizeFilename(context.toolName)}_.txt`
    file = saveLargeResponse(sessionPath, name, text)
  } catch (error) {
    debug('[large-results] Failed to save a long result:', error)
    // Without a file there is no path to offer, and no summary is tried either: the model gets the
    // beginning only.
    return `${tooLarge}\n\n${preview}`
  }
  const summary = await summarizeText(text, context, summarize)
  // An empty summary counts as none, in the heading and in the body alike. The text has more than
  // 60,000 characters here, so the start of the quoted end can't fall below zero.
  return [
    summary ? `[Large response (~${tokens} tokens) summarized]` : tooLarge,
    '',
    `Full data saved to: ${file.absolutePath}`,
    '- Use Read/Grep to access specific content',
    `- Use transform_data with inputFiles: ["${file.relativePath}"] for data analysis`,
    // Lists say there that they go on: the file of one page would pass for all of them.
    `- It ends with: ${text.slice(wholeCharacters(text, text.length - END_LENGTH))}`,
    '',
    summary || preview,
  ].join('\n')
}
