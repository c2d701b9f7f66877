import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { basename } from 'node:path'

/** What a server needs and another one has. A browser is never shared: one chat would read and click on the other's pages. */
export type Held = 'browser' | 'file'

const BROWSER_AT_START = /browser is already|ProcessSingleton|user ?data ?dir|profile .*in use/i

/** Of a file, a port or whatever else can be had only once, as programs and systems say it. */
const HELD_AT_START =
  /(?<![-.\w])lock(ed|s)?\b|already (exists|open|running|allocated|accessed)|in use|being used|another (instance|process|program)|temporarily unavailable|EADDRINUSE|EBUSY|only one usage|WinError (32|33|10048)/i

/** By what a server says that doesn't start. It may as well lack a key, or be written wrong. */
export function findHeldAtStart(text: string): Held | undefined {
  if (BROWSER_AT_START.test(text)) return 'browser'
  return HELD_AT_START.test(text) ? 'file' : undefined
}

// Some servers start, and find only in a call that another one has what they need. They have done nothing then, and the
// call may be made again. What a tool for commands or scripts tells of such a failure is none of its server's: the script
// may have done half of its work.

/** With the advice of the servers themselves, which a script's own browser doesn't give. */
const BROWSER_IN_CALL = /browser is already (in use|running) for .*--isolated/i
const FILE_IN_CALL = /could not set lock on file\W*([^"\\\n]+)/i

export function findHeldInCall(
  { isError, content }: CallToolResult,
  { args = [], env = {} }: { args?: string[]; env?: Record<string, string> },
): Held | undefined {
  if (!isError) return undefined
  const text = content.map((block) => (block.type === 'text' ? block.text : '')).join('\n')
  if (BROWSER_IN_CALL.test(text)) return 'browser'
  const file = FILE_IN_CALL.exec(text)?.[1]
  const isOfServer = file && [...args, ...Object.values(env)].some((value) => value.includes(basename(file)))
  return isOfServer ? 'file' : undefined
}
