/*
 * Sends one text to a QQ chat over the platform's HTTP API and falls back to plainer forms when it
 * is refused. A send first settles the route, which may fetch a token, then looks for a message to
 * answer, then goes through a list of attempts until one is accepted. Refusals leave as a
 * DeliveryError whose code tells the caller whether a repeat can help; other errors are passed on
 * as they are. The routing state supplies chat types, reply ids and permissions, and counts the
 * answers to each message.
 */
import { errorLine, logId } from '../text/channel-log'
import { sanitizeLogText } from '../text/sanitize-text'
import type { AccessToken } from './access-token'
import { isValidChatId } from './event'
import { getApiBase, sendQQMessage } from './open-api'
import type { QQConfig } from './qq-config'
import { REPLY_MSG_ID_TTL_MS, type RoutingState } from './routing-state'

/** What an agent says that has nothing to say. */
const NO_REPLY = '<noreply>'

export class DeliveryError extends Error {
  override readonly name = 'DeliveryError'

  constructor(
    readonly code: 'RATE_LIMITED' | 'ACTIVE_MSG_DISABLED' | 'FALLBACK_FAILED' | 'NO_ROUTE',
    message: string,
  ) {
    super(message)
  }
}

/** Whether the same message would be refused again. */
export function isFinalError(error: unknown): error is DeliveryError {
  // Errors of other kinds, such as a broken connection, are not final either, so AnswerStream puts
  // their text back and tries again.
  return error instanceof DeliveryError && error.code !== 'RATE_LIMITED'
}

export interface DeliveryOptions {
  config: QQConfig
  state: RoutingState
  token: AccessToken
  isDisposed: () => boolean
  /** Whether the text may be that of a scheduled flow. */
  isInFlow: () => boolean
  log: (text: string) => void
}

interface Attempt {
  /** How the log calls it. */
  label: string
  isMarkdown: boolean
  replyTo?: { msgId: string; seq: number }
}

/**
 * Sends one message. While the chat's newest message is fresh, it goes out as an answer to that, which the platform
 * takes most readily; what is refused is tried in plainer ways.
 */
export async function deliver(options: DeliveryOptions, chatId: string, text: string): Promise<void> {
  const { state, log } = options
  const chat = logId(chatId)
  // Returning normally counts as sent for the caller, so nothing is retried. The marker must be
  // the whole text, apart from space around it.
  if (text.trim() === NO_REPLY) return log(`${NO_REPLY} skipped for ${chat}`)
  if (options.isDisposed()) return log(`resolveRoute: channel disposed, dropping message to ${chat}`)
  const route = await resolveRoute(options, chatId)

  const msgId = findReplyMsgId(options, chatId)
  // Asked anew at each use, because the group can change the setting while an attempt is awaited.
  // Only a stored false refuses; a chat without an entry passes.
  const refusesActive = () => state.groupActiveMsgEnabled.get(chatId) === false
  const refuseActive = (problem: string) => {
    log(problem)
    return new DeliveryError('ACTIVE_MSG_DISABLED', `Active messages disabled for ${chat}`)
  }
  if (!msgId && refusesActive()) {
    const flow = options.isInFlow() ? ' (cron flow discarded)' : ''
    throw refuseActive(`sendMessage blocked: active messages disabled for ${chat}${flow}`)
  }

  // The answer's number is taken while this list is built, before anything is awaited, so two
  // sends at once get different numbers.
  const attempts: Attempt[] = msgId
    ? [
        { label: 'markdown attempt', isMarkdown: true, replyTo: takeNumber(state, msgId) },
        { label: 'active markdown retry', isMarkdown: true },
        { label: 'active text fallback', isMarkdown: false },
      ]
    : [
        { label: 'markdown attempt', isMarkdown: true },
        { label: 'plain-text fallback', isMarkdown: false },
      ]
  for (const [index, attempt] of attempts.entries()) {
    const { label, replyTo } = attempt
    // The second attempt turns an answer into an active message, so it needs the permission that
    // the first could do without.
    if (msgId && index === 1 && refusesActive())
      throw refuseActive(`MESSAGE DROPPED: active messages disabled for ${chat}, cannot retry`)
    let hasArrived = false
    try {
      const response = await sendQQMessage(
        route.base,
        route.path,
        options.token.value,
        buildBody(text, attempt),
      )
      // Noted before the body is read: once the platform has accepted the message, its number must
      // stay used.
      hasArrived = response.ok
      const answer = sanitizeLogText(await response.text().catch(() => ''), 200)
      if (response.ok) {
        if (index > 0) log(`${label[0]!.toUpperCase()}${label.slice(1)} succeeded for ${chat}`)
        return
      }
      // A rate limit ends the series at once, without the plainer attempts. Its code is the one
      // that isn't final, so the text may be sent again later.
      if (response.status === 429) {
        log(`MESSAGE DROPPED: rate-limited (429) on ${label} for ${chat}`)
        throw new DeliveryError('RATE_LIMITED', `Message blocked by rate limit for ${chat}`)
      }
      const refusal = `failed (HTTP ${response.status}: ${answer})`
      if (index === 0) log(`Send ${refusal}`)
      else if (index < attempts.length - 1)
        log(`${label[0]!.toUpperCase()}${label.slice(1)} ${refusal} for ${chat}`)
      else log(`MESSAGE DROPPED: ${label} ${refusal} for ${chat}`)
    } catch (error) {
      if (!(error instanceof DeliveryError)) log(`Send error: ${errorLine(error, 200)}`)
      // Only a refusal by HTTP status leads to the next attempt; a thrown error ends the delivery
      // here.
      throw error
    } finally {
      // Runs after success, refusal and error alike, so a refused number is free again before the
      // next attempt starts.
      if (replyTo && !hasArrived) giveNumberBack(state, replyTo)
      if (replyTo) state.save()
    }
  }
  throw new DeliveryError(
    'FALLBACK_FAILED',
    msgId ? `All delivery attempts exhausted for ${chat}` : `Plain-text fallback delivery failed for ${chat}`,
  )
}

function buildBody(text: string, { isMarkdown, replyTo }: Attempt): object {
  if (!isMarkdown) return { content: text, msg_type: 0 }
  return {
    msg_type: 2,
    markdown: { content: text },
    ...(replyTo && { msg_id: replyTo.msgId, msg_seq: replyTo.seq }),
  }
}

/** The chat's newest message, while it can be answered as such. */
function findReplyMsgId({ state, log }: DeliveryOptions, chatId: string): string | undefined {
  // A chat without an entry leaves by the next line too, with undefined.
  const reply = state.replyMsgId.get(chatId)
  if (!reply || Date.now() - reply.timestamp < REPLY_MSG_ID_TTL_MS) return reply?.msgId
  state.forgetReply(chatId)
  state.save()
  log(`replyMsgId entry expired for ${logId(chatId)}, reply context expired, sending without msg_id`)
  return undefined
}

/** Each answer to a message has a number of its own. */
function takeNumber({ msgSeqMap }: RoutingState, msgId: string): { msgId: string; seq: number } {
  // Numbers start at 1: a message without an entry gives 1, the answer after that 2.
  const seq = (msgSeqMap.get(msgId) ?? 0) + 1
  msgSeqMap.set(msgId, seq)
  return { msgId, seq }
}

/**
 * If 3 was refused and the counter still stands at 3, it falls to 2 and the next answer gets 3
 * again. If it stands at 4 by then, 3 stays unused.
 */
function giveNumberBack({ msgSeqMap }: RoutingState, { msgId, seq }: { msgId: string; seq: number }) {
  // Another answer may have taken the next one.
  if (msgSeqMap.get(msgId) === seq) msgSeqMap.set(msgId, seq - 1)
}

async function resolveRoute(
  { config, state, token, log }: DeliveryOptions,
  chatId: string,
): Promise<{ base: string; path: string }> {
  // Gives the error back instead of throwing it, so that the throw stands at the call and
  // TypeScript narrows the type after it.
  const refuse = (problem: string) => {
    log(`resolveRoute: ${problem}`)
    return new DeliveryError('NO_ROUTE', problem)
  }
  // Must come before the path is built, since the id goes into it unescaped.
  if (!isValidChatId(chatId)) throw refuse(`invalid chatId rejected (length=${chatId.length})`)
  // What the events taught about a chat goes before what the config says.
  const type = state.chatTypeMap.get(chatId) ?? config.chatTypes?.[chatId]
  if (type !== 'group' && type !== 'c2c') throw refuse(`no chat type for ${logId(chatId)}, dropping message`)
  // Should it fail, whoever sends may try again.
  if (token.isExpired) await token.fetch()
  const base = getApiBase(config)
  return { base, path: `/v2/${type === 'group' ? 'groups' : 'users'}/${chatId}/messages` }
}
