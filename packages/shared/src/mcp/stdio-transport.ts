import { StdioClientTransport, type StdioServerParameters } from '@modelcontextprotocol/sdk/client/stdio.js'
import { deserializeMessage, type ReadBuffer } from '@modelcontextprotocol/sdk/shared/stdio.js'
import type { ChildProcess } from 'node:child_process'
import { endWithApp } from '../utils/end-with-app'

/** A program that says more at once is ended: all of it would be kept in memory. */
const LONGEST_MESSAGE = 100 * 1024 * 1024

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

class ProgramTransport extends StdioClientTransport {
  override async start(): Promise<void> {
    await super.start()
    const { _process: program } = this as unknown as { _process?: ChildProcess }
    if (program) endWithApp(program)
  }
}

export function createStdioTransport(program: StdioServerParameters): StdioClientTransport {
  return Object.assign(new ProgramTransport(program), { _readBuffer: new LineBuffer() })
}
