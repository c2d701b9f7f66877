import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { basename } from 'node:path'

// Some servers start, and find only in a call that another program has what they need. They have done nothing then, and
// the call may be made again. What a tool for commands or scripts tells of such a failure is none of its server's: the
// script may have done half of its work.

/** With the advice of the servers themselves, which a script's own browser doesn't give. */
const BROWSER = /browser is already (in use|running) for .*--isolated/i
const FILE = /could not set lock on file\W*([^"\\\n]+)/i

export type Held = 'browser' | 'file'

export function findHeld(
  { isError, content }: CallToolResult,
  { args = [], env = {} }: { args?: string[]; env?: Record<string, string> },
): Held | undefined {
  if (!isError) return undefined
  const text = content.map((block) => (block.type === 'text' ? block.text : '')).join('\n')
  if (BROWSER.test(text)) return 'browser'
  const file = FILE.exec(text)?.[1]
  const isOfServer = file && [...args, ...Object.values(env)].some((value) => value.includes(basename(file)))
  return isOfServer ? 'file' : undefined
}

export interface Use {
  openCalls: number
  lastUsed: number
}

/** Longer than a model mostly thinks between two calls. */
const REST_MS = 60_000

/** Whether another chat may have the browser. */
export const isResting = ({ openCalls, lastUsed }: Use): boolean =>
  openCalls === 0 && Date.now() - lastUsed > REST_MS
