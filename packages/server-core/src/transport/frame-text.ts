import { isAscii } from 'node:buffer'

/** The text of a frame. Long frames are mostly base64, which reads several times faster as what it is. */
export function frameText(data: Buffer): string {
  return data.toString(isAscii(data) ? 'latin1' : 'utf8')
}
