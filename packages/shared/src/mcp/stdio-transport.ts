import { StdioClientTransport, type StdioServerParameters } from '@modelcontextprotocol/sdk/client/stdio.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { deserializeMessage, type ReadBuffer } from '@modelcontextprotocol/sdk/shared/stdio.js'
import { execFile, type ChildProcess } from 'node:child_process'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { endWithApp } from '../utils/end-with-app'

/** A program that says more at once is ended: all of it would be kept in memory. */
const LONGEST_MESSAGE = 100 * 1024 * 1024

/** How long what a program said at its end may take to arrive. */
const LAST_WORDS_MS = 500

export class AnswerTooLargeError extends Error {
  override name = 'AnswerTooLargeError'
  override message = 'The answer of the MCP server is too large'
}

/** The library's own copies all that it has with each further piece, which takes seconds for long answers. */
class LineBuffer implements Pick<ReadBuffer, 'append' | 'readMessage' | 'clear'> {
  private pieces: Buffer[] = []
  private size = 0
  private readonly lines: string[] = []

  append(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(10); end >= 0; end = chunk.indexOf(10, start)) {
      this.lines.push(Buffer.concat([...this.pieces, chunk.subarray(start, end)]).toString())
      this.clear()
      start = end + 1
    }
    this.pieces.push(chunk.subarray(start))
    this.size += chunk.length - start
    if (this.size <= LONGEST_MESSAGE) return
    this.clear()
    throw new AnswerTooLargeError()
  }

  readMessage(): ReturnType<ReadBuffer['readMessage']> {
    const line = this.lines.shift()
    return line === undefined ? null : deserializeMessage(line)
  }

  clear(): void {
    this.pieces = []
    this.size = 0
  }
}

/** So much of what a program says beside its answers is kept. */
const LAST_WORDS_LENGTH = 4000

/** Those that run. */
const programs = new Set<ChildProcess>()

class ProgramTransport extends StdioClientTransport {
  lastWords = ''
  private ending: Promise<void> | undefined

  constructor(program: StdioServerParameters, log?: (text: string) => void) {
    super({ ...program, stderr: 'pipe' })
    ;(this.stderr as Readable).setEncoding('utf8').on('data', (text: string) => {
      this.lastWords = (this.lastWords + text).slice(-LAST_WORDS_LENGTH)
      log?.(text)
    })
  }

  override async start(): Promise<void> {
    await super.start()
    const { _process: program } = this as unknown as { _process?: ChildProcess }
    if (!program) return
    endWithApp(program)
    programs.add(program)
    program.once('exit', () => {
      programs.delete(program)
      const hangUp = () => {
        program.stdout?.destroy()
        program.stderr?.destroy()
      }
      // Something else that it has started may hold the line open, and calls would wait for an answer. What has arrived
      // is read first, also when this process was busy meanwhile.
      setTimeout(() => setImmediate(hangUp), LAST_WORDS_MS).unref()
    })
  }

  /** Waits for the program's end, also when it was asked to before. */
  override close(): Promise<void> {
    return (this.ending ??= this.end())
  }

  private async end(): Promise<void> {
    const followers = this.pid ? await listFollowers(this.pid).catch(() => []) : []
    await super.close()
    for (const pid of followers) {
      try {
        process.kill(pid)
      } catch {
        // It has ended by itself.
      }
    }
  }
}

/** What a program has started and not set apart: behind `npx`, the server itself, which outlives it. */
async function listFollowers(program: number): Promise<number[]> {
  const { stdout } = await promisify(execFile)('ps', ['-A', '-o', 'pid=,ppid=,pgid='])
  const rows = stdout.split('\n').map((line) => line.trim().split(/\s+/).map(Number))
  const group = rows.find(([pid]) => pid === program)?.[2]
  const found = [program]
  for (const parent of found) {
    for (const [pid = 0, ppid, pgid] of rows) if (ppid === parent && pgid === group) found.push(pid)
  }
  return found.slice(1)
}

/** `log` gets what the program says beside its answers. */
export function createStdioTransport(
  program: StdioServerParameters,
  log?: (text: string) => void,
): StdioClientTransport {
  return Object.assign(new ProgramTransport(program, log), { _readBuffer: new LineBuffer() })
}

/** Why a program did not start, as far as it has said so. */
export const lastWordsOf = (transport: Transport): string =>
  transport instanceof ProgramTransport ? transport.lastWords.trim() : ''

/** For the end of this process, which waits for no program. */
export function killPrograms(): void {
  for (const program of programs) program.kill()
}
