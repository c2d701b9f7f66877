/*
 * Makes one app's HTTP requests to the Feishu open platform, each with a bearer token that is
 * fetched when first needed and kept until shortly before its end. Requests for JSON go through
 * `call`, which throws on a refusal, mostly by way of `tryCall`, which logs that and gives
 * undefined instead. Downloads use `send` directly, since their body is bytes. `removeReaction`
 * needs the bot's id, so it does nothing until `fetchBotInfo` has succeeded.
 */
import { MAX_MEDIA_BYTES, readLimited } from '@lumet/shared/utils/read-limited'
import { Refusal } from '../base/until-reached'
import type { Fetch } from '../media/fetch-through'
import { errorLine } from '../text/channel-log'
import { fieldsOf, listOf, textOf } from '../text/read-fields'
import { sanitizeLogText } from '../text/sanitize-text'

export const PUBLIC_API = 'https://open.feishu.cn'
const REQUEST_TIMEOUT_MS = 15_000
const DELETE_TIMEOUT_MS = 10_000
const DOWNLOAD_TIMEOUT_MS = 30_000
const SHORTEST_TOKEN_LIFE_S = 300
/** Tokens are renewed that long before their end. */
const TOKEN_MARGIN_S = 60

/** Such an id may stand in a path. */
export const isSafeId = (id: string) => /^[a-zA-Z0-9_.:-]+$/.test(id)

/**
 * Both credentials go into the body of the token request, as `app_id` and `app_secret`; other
 * requests carry only the token.
 */
export interface FeishuApp {
  clientId: string
  clientSecret: string
  /** Where the open platform is served; the public one when absent. */
  apiRoot?: string
}

interface Call {
  /** For the log. */
  name: string
  method?: string
  path: string
  body?: object
  /**
   * For one attempt. With the default, a call may take about 60 s: 15 for a token, 15 until a 401,
   * then the same again with a new token.
   */
  timeoutMs?: number
}

/** The requests that a channel makes. None of them fails: what went wrong is logged, and there is no result. */
export class FeishuOpenApi {
  /** Unknown until `fetchBotInfo`. */
  botOpenId = ''
  private readonly root: string
  private tokenCache: { token: string; expiresAt: number } | undefined
  private tokenRefreshPromise: Promise<string | undefined> | undefined

  constructor(
    private readonly app: FeishuApp,
    private readonly log: (text: string) => void,
    private readonly fetch: Fetch,
  ) {
    this.root = `${(app.apiRoot || PUBLIC_API).replace(/\/+$/, '')}/open-apis`
  }

  async getTenantAccessToken(): Promise<string | undefined> {
    if (this.tokenCache && this.tokenCache.expiresAt > Date.now()) return this.tokenCache.token
    // Callers that come while a token is being fetched share that one request. It is forgotten
    // after a failure too, or each later call would get the same failure again.
    this.tokenRefreshPromise ??= this.refreshToken().finally(() => (this.tokenRefreshPromise = undefined))
    return this.tokenRefreshPromise
  }

  /** Fails when the platform can't be reached: whoever sends may then wait for that. */
  private async refreshToken(): Promise<string | undefined> {
    const response = await this.fetch(`${this.root}/auth/v3/tenant_access_token/internal`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ app_id: this.app.clientId, app_secret: this.app.clientSecret }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
    if (!response.ok) {
      this.log(`getTenantAccessToken failed: HTTP ${response.status}`)
      return undefined
    }
    const { tenant_access_token: token, expire, code, msg } = fieldsOf(await response.json())
    if (typeof token !== 'string' || !token) {
      this.log(`getTenantAccessToken failed: ${sanitizeLogText(`${String(code)} ${textOf(msg)}`, 200)}`)
      return undefined
    }
    // An `expire` of 7200 gives 7140 s. One that is missing or too small, such as 50, counts as
    // 300 and gives 240 s; otherwise the life would be negative and every call would fetch a
    // token.
    const life = Math.max(Number(expire) || 0, SHORTEST_TOKEN_LIFE_S) - TOKEN_MARGIN_S
    this.tokenCache = { token, expiresAt: Date.now() + life * 1000 }
    return token
  }

  private async send({ method = 'GET', path, body, timeoutMs = REQUEST_TIMEOUT_MS }: Call, token: string) {
    const response = await this.fetch(this.root + path, {
      method,
      headers: {
        Authorization: `Bearer ${token}`,
        ...(body && { 'Content-Type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(timeoutMs),
    })
    // `call` relies on this: its second attempt would otherwise get the same token from the cache.
    // Any status is handed back, not thrown, so callers must look at it.
    if (response.status === 401) this.tokenCache = undefined
    return response
  }

  private async sendWithToken(call: Call) {
    const token = await this.getTenantAccessToken()
    if (!token) throw new Error('no access token')
    return this.send(call, token)
  }

  /** Gives the answer's data. */
  async call(call: Call): Promise<Record<string, unknown>> {
    let response = await this.sendWithToken(call)
    // The token was no longer good: there will be a new one.
    if (response.status === 401) response = await this.sendWithToken(call)
    // Read as text first, because the refusal below carries the raw body. A failed response isn't
    // parsed: an HTML error page would end in a syntax error that hides the status. An empty body
    // counts as an empty record.
    const text = await response.text()
    const answer = response.ok ? fieldsOf(JSON.parse(text || '{}')) : {}
    // Some refusals come with the status of a success.
    if (!response.ok || (typeof answer.code === 'number' && answer.code !== 0))
      throw new Refusal(response.status, text)
    // Fields beside `data` stay readable, and those within it win when names clash.
    return { ...answer, ...fieldsOf(answer.data) }
  }

  /** Gives nothing when the call has failed. */
  async tryCall(call: Call): Promise<Record<string, unknown> | undefined> {
    try {
      return await this.call(call)
    } catch (error) {
      this.logFailure(call.name, error)
      return undefined
    }
  }

  logFailure(name: string, error: unknown): void {
    // A cause that is a text is logged along with the error; other failures get a line of their
    // own form.
    const answer = error instanceof Error ? textOf(error.cause) : ''
    this.log(
      answer
        ? `${name} failed: ${errorLine(error)} ${sanitizeLogText(answer, 300)}`
        : `${name} error: ${errorLine(error, 200)}`,
    )
  }

  async fetchBotInfo(): Promise<void> {
    try {
      const { bot } = await this.call({ name: 'fetchBotInfo', path: '/bot/v3/info' })
      // While this is empty, no mention is taken for the bot's, so `isMentioned` stays false for
      // each message.
      this.botOpenId = textOf(fieldsOf(bot).open_id)
      this.log(`Bot open_id: ${sanitizeLogText(this.botOpenId, 100)}`)
    } catch (error) {
      this.log(
        `WARNING: Failed to fetch bot info: ${errorLine(error, 200)}. @mention detection in groups will not work.`,
      )
    }
  }

  async fetchMessage(messageId: string): Promise<Record<string, unknown> | undefined> {
    // An id with "/" or "?" would make the path name another resource; an empty one is turned away
    // too.
    if (!isSafeId(messageId)) return undefined
    const query = 'user_id_type=open_id&card_msg_content_type=user_card_content'
    const data = await this.tryCall({
      name: 'fetchMessageContent',
      path: `/im/v1/messages/${messageId}?${query}`,
    })
    // Undefined only when the call has failed; an answer without items still gives a record.
    return data && fieldsOf(listOf(data.items)[0])
  }

  async downloadMedia(
    messageId: string,
    fileKey: string,
    type: 'image' | 'file',
  ): Promise<{ content: Buffer; mimeType: string } | undefined> {
    if (!isSafeId(messageId) || !isSafeId(fileKey)) return undefined
    const path = `/im/v1/messages/${messageId}/resources/${fileKey}?type=${type}`
    try {
      const token = await this.getTenantAccessToken()
      if (!token) return undefined
      // Tried once only: after a 401 this download is lost, but the next request fetches a new
      // token.
      const response = await this.send({ name: '', path, timeoutMs: DOWNLOAD_TIMEOUT_MS }, token)
      // Without the header this is 0, which passes the check, so the size is then up to
      // `readLimited`.
      const length = Number(response.headers.get('content-length'))
      if (response.ok && length <= MAX_MEDIA_BYTES)
        return {
          content: await readLimited(response),
          mimeType: response.headers.get('content-type') ?? 'application/octet-stream',
        }
      // A body that nobody reads would keep its connection occupied.
      await response.body?.cancel()
      this.log(
        response.ok
          ? `downloadMedia rejected: size ${length} exceeds ${MAX_MEDIA_BYTES} byte limit`
          : `downloadMedia failed: HTTP ${response.status}`,
      )
    } catch (error) {
      this.log(`downloadMedia error: ${errorLine(error, 200)}`)
    }
    return undefined
  }

  async deleteMessage(messageId: string): Promise<void> {
    if (!isSafeId(messageId)) return
    const path = `/im/v1/messages/${messageId}`
    // The outcome isn't passed on: a failed deletion is logged, and the caller goes on as after a
    // successful one.
    await this.tryCall({ name: 'deleteCard', method: 'DELETE', path, timeoutMs: DELETE_TIMEOUT_MS })
  }

  async addReaction(messageId: string, emojiType: string): Promise<void> {
    if (!isSafeId(messageId)) return
    await this.tryCall({
      name: 'addReaction',
      method: 'POST',
      path: `/im/v1/messages/${messageId}/reactions`,
      body: { reaction_type: { emoji_type: emojiType } },
    })
  }

  /** Only the bot's own. */
  async removeReaction(messageId: string, emojiType: string): Promise<void> {
    if (!isSafeId(messageId) || !this.botOpenId) return
    const path = `/im/v1/messages/${messageId}/reactions`
    const query = `reaction_type=${emojiType}&user_id_type=open_id`
    // Deleting takes the reaction's own id, which `addReaction` doesn't keep, so the reactions of
    // this type are listed first.
    const data = await this.tryCall({ name: 'removeReaction', path: `${path}?${query}` })
    const own = listOf(data?.items)
      .map(fieldsOf)
      .find(({ operator }) => fieldsOf(operator).operator_id === this.botOpenId)
    const reactionId = textOf(own?.reaction_id)
    // Ends here too when the list couldn't be fetched or holds none of the bot's, as the id is
    // then empty.
    if (isSafeId(reactionId))
      await this.tryCall({ name: 'removeReaction', method: 'DELETE', path: `${path}/${reactionId}` })
  }
}
