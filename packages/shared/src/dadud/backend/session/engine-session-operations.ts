/*
 * Sends the engine requests that stand apart from an agent's turns: listing, deleting, renaming
 * and rewinding stored sessions, and asking the model a single question. Answers are untyped, so
 * each is narrowed field by field before it is returned. A question gets a temporary engine
 * session, whose streamed updates reach a collector registered under its id while the prompt call
 * is pending. The text is joined once that call returns, and the session is deleted whether or not
 * the question succeeded.
 */
import type {
  EngineSessionInfo,
  EngineSessionPage,
  LlmQueryRequest,
  LlmQueryResult,
  SessionListQuery,
} from '../../core/agent-types'
import { CUT_ANSWERS } from '../../errors/model-failures'
import type { EngineConnection } from '../process/engine-connection'
import type { EngineSession } from './engine-session'
import { asNumber, asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'
import { buildQueryPrompt } from '../turns/prompt-content'
import { extractUsage } from '../turns/token-usage'

const LIST_TIMEOUT_MS = 60_000
/**
 * Limits the prompt call alone; choosing the model and cancelling each run under
 * `MODEL_TIMEOUT_MS`.
 */
export const LLM_QUERY_TIMEOUT_MS = 120_000
const MODEL_TIMEOUT_MS = 10_000

/** By engine session id: who takes the session's updates in place of the agent's turn. */
export type UpdateCollectors = Map<string, (update: LooseRecord) => void>

/**
 * Title and update time are read from the entry itself, the other optional fields from its
 * `_meta`. A missing id becomes "", which `listSessions` uses to drop the entry.
 */
function toSessionInfo(entry: LooseRecord): EngineSessionInfo {
  const meta = asRecord(entry._meta)
  const { titleSource } = meta
  const info: EngineSessionInfo = {
    sessionId: asText(entry.sessionId) ?? '',
    cwd: asText(entry.cwd) ?? '',
    createdAt: asText(meta.createdAt) ?? null,
  }
  for (const field of ['title', 'updatedAt'] as const) {
    if (typeof entry[field] === 'string') info[field] = entry[field]
  }
  for (const field of ['startTime', 'preview', 'gitBranch', 'workspacePath'] as const) {
    if (typeof meta[field] === 'string') info[field] = meta[field]
  }
  const messageCount = asNumber(meta.messageCount)
  // Compared with undefined, not by truthiness, so that a count of 0 is kept.
  if (messageCount !== undefined) info.messageCount = messageCount
  if (titleSource === 'manual' || titleSource === 'auto') info.titleSource = titleSource
  return info
}

export async function listSessions(
  connection: EngineConnection,
  { cwd, cursor, size = 0, workspacePath, sessionIds }: SessionListQuery & { cwd: string },
): Promise<EngineSessionPage> {
  // A size of 20.7 asks for 20; 0.5 rounds down to 0, and then no size is sent at all.
  const count = Math.floor(size)
  const answer = asRecord(
    await connection.callAcp(
      'session/list',
      { cwd, cursor, _meta: { size: count > 0 ? count : undefined, workspacePath, sessionIds } },
      { timeoutMs: LIST_TIMEOUT_MS },
    ),
  )
  // An answer without a list is no empty list: whoever mirrors it would delete every session.
  if (!Array.isArray(answer.sessions)) throw new Error('Orvan ACP did not return a session list')
  const sessions = asRecords(answer.sessions)
    .map(toSessionInfo)
    .filter((session) => session.sessionId !== '')
  return { sessions, nextCursor: asText(answer.nextCursor) }
}

/** False only when the engine says so. */
export async function changeStoredSession(
  connection: EngineConnection,
  method: 'deleteSession' | 'renameSession',
  params: { sessionId: string; cwd: string; title?: string },
): Promise<boolean> {
  const answer = await connection.callAcp(method, params, { label: `ext/${method}` })
  return asRecord(answer).success !== false
}

export async function rewindToUserTurn(
  connection: EngineConnection,
  params: { sessionId: string; cwd: string; messageId: string },
): Promise<void> {
  const answer = asRecord(await connection.callAcp('rewindSession', params, { label: 'ext/rewindSession' }))
  // Stricter than `changeStoredSession`: an answer that leaves `success` out counts as a failure
  // here.
  if (answer.success !== true) throw new Error('Orvan ACP rewindSession did not report success')
}

export interface QueryParts {
  connection: EngineConnection
  session: EngineSession
  /**
   * Shared with whoever dispatches updates; a query adds one entry under its own session id and
   * removes it when done.
   */
  collectors: UpdateCollectors
  cwd: string
  /**
   * When empty, a query without a usable model of its own leaves the session's model untouched.
   */
  ownModel: string
  debug(text: string): void
}

interface MiniAnswer {
  chunks: string[]
  usage: { inputTokens?: number; outputTokens?: number }
}

function collectMiniUpdate(answer: MiniAnswer, update: LooseRecord): void {
  // Usage is read from every update, before the filter for text. A newer report replaces the older
  // one instead of adding to it: 100 in and 5 out, then 100 and 40, ends as 100 and 40.
  const { inputTokens, outputTokens } = extractUsage(update) ?? answer.usage
  answer.usage = { inputTokens, outputTokens }
  const content = asRecord(update.content)
  if (update.sessionUpdate !== 'dadud_message_chunk' || content.type !== 'text') return
  answer.chunks.push(asText(content.text) ?? '')
}

/** Asks the model one question in an engine session that lives only for it. */
export async function queryLlm(parts: QueryParts, request: LlmQueryRequest): Promise<LlmQueryResult> {
  const { connection, collectors } = parts
  const { signal } = request
  await connection.ensureProcess()
  // Starting the process can take a while; an abort in that time ends here, before there is a
  // session to clean up.
  signal?.throwIfAborted()
  const sessionId = await parts.session.createEphemeralSession()
  // Nobody awaits the cancel request, so its failure has to be caught here or it would become an
  // unhandled rejection.
  const stop = () =>
    void connection
      .callAcp('session/cancel', { sessionId }, { timeoutMs: MODEL_TIMEOUT_MS })
      .catch((error: Error) => parts.debug(`Orvan mini session cancel failed: ${error.message}`))
  signal?.addEventListener('abort', stop, { once: true })
  const answer: MiniAnswer = { chunks: [], usage: {} }
  // Must be in place before the prompt is sent, since the chunks arrive while that call is still
  // pending.
  collectors.set(sessionId, (update) => collectMiniUpdate(answer, update))
  try {
    const model = await chooseQueryModel(parts, sessionId, request.model)
    const prompt = [{ type: 'text', text: buildQueryPrompt(request) }]
    // Covers an abort during session creation as well: a listener added to an already aborted
    // signal is never called.
    signal?.throwIfAborted()
    const timeoutMs = LLM_QUERY_TIMEOUT_MS
    const { stopReason } = asRecord(
      await connection.callAcp('session/prompt', { sessionId, prompt }, { timeoutMs }),
    )
    // A cancelled prompt may still return normally; without this check its partial text would pass
    // for a full answer.
    signal?.throwIfAborted()
    // A stop reason that is not in the table adds no warning.
    const warning = CUT_ANSWERS[asText(stopReason) ?? '']
    return { text: answer.chunks.join('').trim(), model, ...answer.usage, ...(warning && { warning }) }
  } finally {
    // Removed before the deletion, so that a late abort does not send a cancel for a session that
    // is going away.
    signal?.removeEventListener('abort', stop)
    collectors.delete(sessionId)
    // Deleting also ends a prompt that took too long.
    await changeStoredSession(connection, 'deleteSession', { sessionId, cwd: parts.cwd }).catch(
      (error: Error) => parts.debug(`Orvan mini session cleanup failed: ${error.message}`),
    )
    // Reached even when the deletion fails, because that error is caught and only logged.
    connection.unregisterAcpSession(sessionId)
  }
}

/** Fails rather than ask another provider than the one that was chosen for the session. */
async function chooseQueryModel(
  parts: QueryParts,
  sessionId: string,
  wanted: string | undefined,
): Promise<string | undefined> {
  const { connection, ownModel } = parts
  const choose = (value: string): Promise<unknown> => {
    const option = { sessionId, configId: 'model', value }
    return connection.callAcp('session/set_config_option', option, { timeoutMs: MODEL_TIMEOUT_MS })
  }
  if (wanted) {
    try {
      await choose(wanted)
      return wanted
    } catch (error) {
      // A refused wish is not fatal: the query goes on with `ownModel`, and the result names the
      // model that was really set.
      parts.debug(`Orvan mini model switch failed: ${(error as Error).message}`)
    }
  }
  if (!ownModel) return undefined
  // Not caught, unlike the attempt above: a failure here rejects the whole query before any prompt
  // is sent.
  await choose(ownModel)
  return ownModel
}
