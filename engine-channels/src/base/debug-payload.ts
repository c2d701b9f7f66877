import { sanitizeLogText } from '../text/sanitize-text'

const DEBUG_PAYLOAD_LIMIT = 12_000

const PRIVATE_KEY = new RegExp(
  [
    'secret|token|authorization|password|cookie|signature|encrypt|aeskey',
    'url|download|media|webhook',
    'staff_id|open_id|union_id|user_id|userid|sender_id|senderStaffId|senderId|senderNick|senderName',
  ].join('|'),
  'i',
)

/** Asks the environment: all channels, or some by name. */
export function isDebugPayloadEnabled(channelName: string): boolean {
  const wanted = process.env.ORVAN_CHANNEL_DEBUG_PAYLOAD?.trim() ?? ''
  if (/^(1|true|yes|all|\*)$/i.test(wanted)) return true
  return wanted
    .split(',')
    .map((name) => name.trim())
    .some((name) => name !== '' && name === channelName)
}

/** Writes what a platform sent, as it came but for secrets and people, when that is asked for. */
export function writeDebugPayload(platform: string, channelName: string, payload: unknown): void {
  if (!isDebugPayloadEnabled(channelName)) return
  const head = `[${sanitizeLogText(platform, 40)}:${sanitizeLogText(channelName, 80)}] debug payload`
  let text: string | undefined
  try {
    text = JSON.stringify(payload, (key, value: unknown) => (PRIVATE_KEY.test(key) ? '[redacted]' : value))
  } catch {
    text = undefined
  }
  if (text === undefined) console.error(`${head} could not be serialized.`)
  else console.error(`${head} ${sanitizeLogText(text, DEBUG_PAYLOAD_LIMIT)}`)
}
