import { withTimeLimit } from '@lumet/core/time-limit'
import { isRecord } from '@lumet/core/is-record'
import { randomBytes, randomUUID } from 'node:crypto'
import { retryWithBackoff, WeixinApiError } from './api-error'

const ILINK_PROTOCOL_VERSION = '2.1.3'
export const API_TIMEOUT_MS = 40_000

export const MessageType = { NONE: 0, USER: 1, BOT: 2 } as const
export const MessageItemType = { NONE: 0, TEXT: 1, IMAGE: 2, VOICE: 3, FILE: 4, VIDEO: 5 } as const
const MessageState = { NEW: 0, GENERATING: 1, FINISH: 2 } as const
export const TypingStatus = { TYPING: 1, CANCEL: 2 } as const

/** Where the bot's API is served, and the token that lets the bot in. */
export interface BotAccess {
  baseUrl: string
  token: string
}

/** What every answer may carry: codes other than 0 mean a failure, also under a good HTTP status. */
interface ApiAnswer {
  ret?: number
  errcode?: number
  errmsg?: string
}

export interface UpdatesAnswer extends ApiAnswer {
  msgs?: unknown
  get_updates_buf?: string
  longpolling_timeout_ms?: number
}

/** A file in the media store: where it lies, and the key that opens it. */
export interface MediaReference {
  encrypt_query_param: string
  aes_key: string
  encrypt_type?: 1
}

export type OutgoingItem =
  | { type: typeof MessageItemType.TEXT; text_item: { text: string } }
  | {
      type: typeof MessageItemType.IMAGE
      image_item: { aeskey: string; mid_size: number; media: MediaReference }
    }

export interface OutgoingMessage {
  message_type: number
  from_user_id: string
  to_user_id: string
  client_id: string
  message_state: number
  context_token: string
  item_list: OutgoingItem[]
}

export interface UploadRequest {
  filekey: string
  media_type: 1
  to_user_id: string
  rawsize: number
  rawfilemd5: string
  filesize: number
  no_need_thumb: true
  aeskey: string
}

/** The three parts of the version in a byte each. */
function packVersion(version: string): number {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map((part) => (Number(part) || 0) & 0xff)
  return major * 65536 + minor * 256 + patch
}

export function buildHeaders(token?: string): Record<string, string> {
  return {
    'Content-Type': 'application/json',
    'X-WECHAT-UIN': randomBytes(4).toString('base64'),
    'iLink-App-Id': 'bot',
    'iLink-App-ClientVersion': String(packVersion(ILINK_PROTOCOL_VERSION)),
    ...(token && { AuthorizationType: 'ilink_bot_token', Authorization: `Bearer ${token}` }),
  }
}

async function post(
  { baseUrl, token }: BotAccess,
  path: string,
  body: object,
  timeoutMs = API_TIMEOUT_MS,
  signal?: AbortSignal,
): Promise<object> {
  return withTimeLimit(timeoutMs, signal, async (limited) => {
    const response = await fetch(`${baseUrl.replace(/\/+$/, '')}${path}`, {
      method: 'POST',
      headers: buildHeaders(token),
      body: JSON.stringify({ ...body, base_info: { channel_version: ILINK_PROTOCOL_VERSION } }),
      signal: limited,
    })
    if (!response.ok) throw await describeRefusal(response)
    const answer: unknown = await response.json()
    return isRecord(answer) ? answer : {}
  })
}

async function describeRefusal(response: Response): Promise<WeixinApiError> {
  const { ret, errcode, errmsg } = await readCodes(response)
  const status = `HTTP ${response.status}`
  const text = errmsg ? `(${status}, ret=${ret}, errcode=${errcode}): ${errmsg}` : `(${status})`
  return new WeixinApiError(`WeChat API error ${text}`, response.status, ret, errcode)
}

/** What a refusal says of its reason, if anything. */
export async function readCodes(response: Response): Promise<ApiAnswer> {
  const body: unknown = await response.json().catch(() => undefined)
  return isRecord(body) ? body : {}
}

/** Waits for messages after the cursor. When none come in time, the answer is empty. */
export async function getUpdates(
  access: BotAccess,
  cursor: string,
  timeoutMs?: number,
  signal?: AbortSignal,
): Promise<UpdatesAnswer> {
  try {
    return await post(access, '/ilink/bot/getupdates', { get_updates_buf: cursor }, timeoutMs, signal)
  } catch (error) {
    if (!(error instanceof Error) || !['AbortError', 'TimeoutError'].includes(error.name)) throw error
    return { ret: 0, msgs: [], get_updates_buf: cursor }
  }
}

export async function sendMessage(access: BotAccess, msg: OutgoingMessage): Promise<void> {
  await retryWithBackoff(async () => {
    const answer: ApiAnswer = await post(access, '/ilink/bot/sendmessage', { msg })
    const { ret, errcode, errmsg = '' } = answer
    if (ret || errcode)
      throw new WeixinApiError(
        `sendMessage failed: ret=${ret} errcode=${errcode} ${errmsg}`,
        200,
        ret,
        errcode,
      )
  })
}

/** One message of the bot's with one thing in it. */
export async function sendItem(
  access: BotAccess,
  to: string,
  contextToken: string,
  item: OutgoingItem,
): Promise<void> {
  await sendMessage(access, {
    message_type: MessageType.BOT,
    from_user_id: '',
    to_user_id: to,
    client_id: randomUUID(),
    message_state: MessageState.FINISH,
    context_token: contextToken,
    item_list: [item],
  })
}

/** Gives the ticket with which the bot may show a user that it types. */
export async function getConfig(
  access: BotAccess,
  userId: string,
  contextToken?: string,
): Promise<{ typing_ticket?: string }> {
  return post(access, '/ilink/bot/getconfig', {
    ilink_user_id: userId,
    ...(contextToken && { context_token: contextToken }),
  })
}

export async function sendTyping(
  access: BotAccess,
  status: { ilink_user_id: string; typing_ticket: string; status: number },
): Promise<void> {
  await post(access, '/ilink/bot/sendtyping', status)
}

/** Gives where the file is to be uploaded: an address, or a parameter for that of the media store. */
export async function getUploadUrl(access: BotAccess, request: UploadRequest): Promise<string> {
  return retryWithBackoff(async () => {
    const answer: ApiAnswer & { upload_full_url?: string; upload_param?: string } = await post(
      access,
      '/ilink/bot/getuploadurl',
      request,
    )
    const { ret, errcode, errmsg, upload_full_url, upload_param } = answer
    const codes = `ret=${ret} errcode=${errcode ?? '(none)'} errmsg=${errmsg || '(none)'}`
    if (ret || errcode) throw new WeixinApiError(`getuploadurl failed: ${codes}`, 200, ret, errcode)
    const target = upload_full_url || upload_param
    if (!target) throw new WeixinApiError(`getuploadurl returned no URL: ${codes}`, 200, ret, errcode)
    return target
  })
}
