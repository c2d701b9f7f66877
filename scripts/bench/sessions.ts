/*
 * Measures how close `listSessions` and `saveSession` come to the bare file work that such a task
 * needs at least. `sessionOf` makes up sessions of a chosen length; `listing` stores 2,000 short
 * ones and `saving` uses a single one of 5,000 messages. Each has a root folder of its own, so the
 * long session doesn't slow the listing. Both pass the app's way and the bare way to `compare`,
 * which returns the median of their ratios.
 */
import {
  closeSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { StoredMessage } from '@lumet/shared/sessions/message-types'
import { writeSessionJsonl } from '@lumet/shared/sessions/session-file'
import { ensureSessionDir, getSessionFilePath } from '@lumet/shared/sessions/session-folders'
import { EMPTY_TOKEN_USAGE } from '@lumet/shared/sessions/session-header'
import { listSessions, saveSession } from '@lumet/shared/sessions/session-store'
import type { StoredSession } from '@lumet/shared/sessions/session-types'

const ROUNDS = 25

export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const root = mkdtempSync(join(tmpdir(), 'bench-sessions-'))
  try {
    for (const name of ['many', 'long']) mkdirSync(join(root, name))
    return [await listing(join(root, 'many')), await saving(join(root, 'long'))]
  } finally {
    rmSync(root, { recursive: true, force: true })
  }
}

/**
 * The messages repeat in threes by index: a question, a tool call with its result, an answer. A
 * session of six thus holds two of each, and one of 5,000 starts its last, incomplete group at
 * index 4998.
 */
function sessionOf(workspaceRootPath: string, id: string, messageCount: number): StoredSession {
  const messages = Array.from({ length: messageCount }, (_, index): StoredMessage => {
    const shared = { id: `msg-${index}`, timestamp: index }
    if (index % 3 === 0) return { ...shared, type: 'user', content: `What were the sales of month ${index}?` }
    if (index % 3 === 1) {
      const toolInput = { file_path: join(workspaceRootPath, 'sessions', id, 'data', `${index}.csv`) }
      const toolResult = 'region,month,revenue\nnorth,1,1000\n'.repeat(40)
      return {
        ...shared,
        type: 'tool',
        content: '',
        toolName: 'Read',
        toolUseId: `t${index}`,
        toolInput,
        toolResult,
      }
    }
    return { ...shared, type: 'assistant', content: 'The revenue grew in **every** region. '.repeat(20) }
  })
  const name = `Session ${id}`
  // The usage is copied, so that setting a count in one session doesn't change the shared
  // constant.
  return { id, workspaceRootPath, name, createdAt: 1, messages, tokenUsage: { ...EMPTY_TOKEN_USAGE } }
}

async function listing(root: string): Promise<{ name: string; ratio: number; limit: number }> {
  const paths = Array.from({ length: 2000 }, (_, index) => {
    const session = sessionOf(root, `s${index}`, 6)
    ensureSessionDir(root, session.id)
    const path = getSessionFilePath(root, session.id)
    writeSessionJsonl(path, session)
    return path
  })
  const readFirstLines = (): void => {
    // One buffer serves all the files, so bytes of an earlier file can remain behind a shorter
    // read. `subarray(0, length)` keeps the search for the line's end within what was just read.
    const bytes = Buffer.alloc(8192)
    for (const path of paths) {
      const file = openSync(path, 'r')
      const length = readSync(file, bytes, 0, bytes.length, 0)
      closeSync(file)
      // Parsing makes the bare way do the least that any listing must do with a header. If no
      // newline lies in the first 8192 bytes, the index is -1, the text comes out empty and
      // `JSON.parse` throws.
      JSON.parse(bytes.toString('utf8', 0, bytes.subarray(0, length).indexOf('\n')))
    }
  }
  const ratio = await compare(() => void listSessions(root), readFirstLines)
  return { name: 'listing 2,000 sessions against reading their first lines', ratio, limit: 1.4 }
}

async function saving(root: string): Promise<{ name: string; ratio: number; limit: number }> {
  const session = sessionOf(root, 'long', 5000)
  // Lies in the session's own folder, so that both ways write to the same disk.
  const path = join(ensureSessionDir(root, session.id), 'data', 'bare.json')
  // Turns the messages into JSON anew in each round, since `saveSession` is given objects as well.
  // The rename then replaces the file of the round before in one step.
  const writeBare = (): void => {
    const lines = session.messages.map((message) => JSON.stringify(message))
    writeFileSync(`${path}.tmp`, lines.join('\n'))
    renameSync(`${path}.tmp`, path)
  }
  const ratio = await compare(() => saveSession(session), writeBare)
  return { name: 'saving 5,000 messages against stringify, write and rename', ratio, limit: 1.5 }
}

/** How many times the bare way's time ours takes; each round compares the two on the machine of that moment. */
async function compare(ours: () => void | Promise<void>, bare: () => void): Promise<number> {
  const ratios: number[] = []
  // The bound is inclusive: 26 passes, of which 25 count.
  for (let round = 0; round <= ROUNDS; round++) {
    const start = performance.now()
    await ours()
    const middle = performance.now()
    bare()
    // The first round warms up.
    if (round > 0) ratios.push((middle - start) / (performance.now() - middle))
  }
  // `25 >> 1` is 12, the middle of the indexes 0 to 24. Without the comparison function, `sort`
  // would order the numbers as text and put 10 before 9.
  return ratios.sort((a, b) => a - b)[ROUNDS >> 1] ?? NaN
}
