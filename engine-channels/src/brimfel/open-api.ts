import { isRecord } from '@lumet/core/is-record'
import { readLimited } from '@lumet/shared/utils/read-limited'
import { errorLine } from '../text/channel-log'
import { sanitizeLogText } from '../text/sanitize-text'

const TIMEOUT_MS = 15_000
const DOWNLOAD_TIMEOUT_MS = 60_000
const DEFAULT_LIFETIME_S = 7200
const TOKEN_HEADER = 'x-acs-brimfel-access-token'

const GROUP_MSG_KEY = 'sampleMarkdown'
const ACK_REACTION_NAME = '👀'
const ACK_EMOTION_ID = '2659900'
const ACK_EMOTION_BG_ID = 'im_bg_1'

export interface BrimfelAccess {
  clientId: string
  clientSecret: string
  /** Where the open API is served. */
  apiRoot: string
  /** Where access tokens are given out; `apiRoot` when absent. */
  authRoot?: string
}

export class BrimfelOpenApi {
  private token: { value: string; expiresAt: number } | undefined

  constructor(
    private readonly access: BrimfelAccess,
    private readonly log: (text: string) => void,
  ) {}

  /** A token that is still good for a while. */
  async getToken(): Promise<string> {
    if (this.token && Date.now() < this.token.expiresAt) return this.token.value
    const { clientId, clientSecret, apiRoot, authRoot } = this.access
    let answer: unknown
    try {
      const url = new URL(`${withoutSlash(authRoot || apiRoot)}/gettoken`)
      url.searchParams.set('appkey', clientId)
      url.searchParams.set('appsecret', clientSecret)
      const response = await fetch(url, { signal: AbortSignal.timeout(TIMEOUT_MS) })
      answer = await response.json()
    } catch (error) {
      this.log(`token fetch error ${errorLine(error, 200)}`)
      throw new Error('could not fetch access token', { cause: error })
    }
    const { access_token, expires_in, errcode, errmsg } = isRecord(answer) ? answer : {}
    if (typeof access_token !== 'string' || !access_token) {
      const reason = sanitizeLogText(
        [`gettoken errcode=${errcode as string}`, errmsg].filter(Boolean).join(' '),
        200,
      )
      this.log(reason)
      throw new Error(reason)
    }
    const lifetime = Number(expires_in) || DEFAULT_LIFETIME_S
    this.token = { value: access_token, expiresAt: Date.now() + Math.max(60, lifetime - 60) * 1000 }
    return access_token
  }

  /** A token that the platform no longer takes is replaced once. */
  private async post(path: string, body: object): Promise<Response> {
    for (let isRetry = false; ; isRetry = true) {
      const token = await this.getToken()
      const response = await fetch(`${withoutSlash(this.access.apiRoot)}${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', [TOKEN_HEADER]: token },
        body: JSON.stringify({ robotCode: this.access.clientId, ...body }),
        signal: AbortSignal.timeout(TIMEOUT_MS),
      })
      if (response.status !== 401 || isRetry) return response
      this.token = undefined
      await response.body?.cancel()
    }
  }

  /** Writes to a group that has not asked for it. */
  async sendToGroup(conversationId: string, title: string, text: string): Promise<void> {
    const response = await this.post('/v1.0/robot/groupMessages/send', {
      openConversationId: conversationId,
      msgKey: GROUP_MSG_KEY,
      msgParam: JSON.stringify({ title, text }),
    })
    if (!response.ok) throw new Error(await describeRefusal(response))
    await response.body?.cancel()
  }

  /** Puts the sign that the agent works on a message, or takes it off. It is never worth an error. */
  async react(endpoint: 'reply' | 'recall', messageId: string, conversationId: string): Promise<void> {
    try {
      const response = await this.post(`/v1.0/robot/emotion/${endpoint}`, {
        openMsgId: messageId,
        openConversationId: conversationId,
        emotionType: 2,
        emotionName: ACK_REACTION_NAME,
        textEmotion: {
          emotionId: ACK_EMOTION_ID,
          emotionName: ACK_REACTION_NAME,
          text: ACK_REACTION_NAME,
          backgroundId: ACK_EMOTION_BG_ID,
        },
      })
      if (response.ok) await response.body?.cancel()
      else this.log(`emotion/${endpoint} failed: ${await describeRefusal(response)}`)
    } catch {
      // The turn goes on without it.
    }
  }

  async downloadMedia(downloadCode: string): Promise<{ content: Buffer; mimeType: string }> {
    const response = await this.post('/v1.0/robot/messageFiles/download', { downloadCode })
    if (!response.ok) throw new Error(`downloadMedia API failed: ${await describeRefusal(response)}`)
    const answer: unknown = await response.json()
    const url = isRecord(answer)
      ? (answer.downloadUrl ?? (isRecord(answer.data) ? answer.data.downloadUrl : undefined))
      : undefined
    if (typeof url !== 'string' || !URL.canParse(url))
      throw new Error('downloadMedia: no downloadUrl in response')
    const file = await fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) })
    if (!file.ok) throw new Error(`downloadMedia file fetch failed: HTTP ${file.status}`)
    return {
      content: await readLimited(file),
      mimeType: file.headers.get('content-type') ?? 'application/octet-stream',
    }
  }
}

export async function describeRefusal(response: Response): Promise<string> {
  const text = sanitizeLogText(await response.text().catch(() => ''), 300)
  return `HTTP ${response.status} ${text}`.trim()
}

const withoutSlash = (url: string) => url.replace(/\/+$/, '')
