/*
 * Turns one raw buffer from the stream into a typed frame, or logs why it can't and gives
 * undefined. The checks run from JSON to record, type and routing headers. The arrival line is
 * logged ahead of the last two, so a frame refused by either leaves two lines in the log.
 */
import { isRecord } from '@lumet/core/is-record'
import { errorLine } from '../text/channel-log'
import { sanitizeLogText } from '../text/sanitize-text'

/** The topic under which messages to the robot come. */
export const ROBOT_TOPIC = '/v1.0/robot/messages'

export interface StreamFrame {
  type: 'SYSTEM' | 'EVENT' | 'CALLBACK'
  topic: string
  messageId: string
  data: unknown
}

/** Reads what the stream delivers. What can't be meant for the robot costs a line in the log. */
export function readFrame(raw: Buffer, log: (text: string) => void): StreamFrame | undefined {
  let frame: unknown
  try {
    frame = JSON.parse(raw.toString())
  } catch (error) {
    return void log(`Failed to parse downstream: ${errorLine(error, 200)}`)
  }
  if (!isRecord(frame)) return void log('downstream parsed to non-object, ignoring.')
  const headers = isRecord(frame.headers) ? frame.headers : {}
  // A value that is missing or no string becomes '', so the sanitizer gets strings only and one
  // falsy test covers both cases.
  const [type, topic, messageId] = [frame.type, headers.topic, headers.messageId].map((value) =>
    typeof value === 'string' ? value : '',
  ) as [string, string, string]
  const place = `topic=${sanitizeLogText(topic, 80)} messageId=${sanitizeLogText(messageId, 80)}`
  log(`downstream type=${sanitizeLogText(type, 40)} ${place} bytes=${raw.length}`)
  if (type !== 'SYSTEM' && type !== 'EVENT' && type !== 'CALLBACK')
    return void log(`Ignoring downstream type ${sanitizeLogText(type, 40) || 'unknown'}.`)
  // A SYSTEM frame passes without these headers, so its topic and messageId may be ''.
  if (type !== 'SYSTEM' && (!topic || !messageId))
    return void log('Ignoring downstream with invalid routing headers.')
  return { type, topic, messageId, data: frame.data }
}
