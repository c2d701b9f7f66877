import { wholeCharacters } from '@lumet/core/cut-text'
import { continueCode } from '../text/continue-code'
import { findBreak, findWritten } from '../text/find-break'

export interface BlockStreamerOptions {
  /** No block is cut shorter than this, but by the end of the answer. */
  minChars: number
  maxChars: number
  /** How long nothing may come before a block goes out; 0 for ever. */
  idleMs: number
  send: (block: string) => Promise<unknown>
}

const PARAGRAPH = '\n\n'

/** Sends an answer as a few messages while it is written, cut between paragraphs where that is possible. */
export class BlockStreamer {
  blockCount = 0
  private buffer = ''
  /** Set while the last block ended within code, which goes on in the next. */
  private openCode = ''
  private idleTimer: NodeJS.Timeout | undefined
  private lastSend: Promise<unknown> = Promise.resolve()

  constructor(private readonly options: BlockStreamerOptions) {}

  push(chunk: string): void {
    const { minChars, maxChars, idleMs } = this.options
    clearTimeout(this.idleTimer)
    this.buffer += chunk
    while (this.buffer.length >= maxChars) {
      // At least one character goes out, however long it is.
      const end = findBreak(this.buffer, maxChars) || wholeCharacters(this.buffer, maxChars) || maxChars + 1
      this.emit(end)
    }
    if (this.buffer.length >= minChars) {
      const paragraphEnd = this.buffer.lastIndexOf(PARAGRAPH)
      if (paragraphEnd >= minChars) this.emit(paragraphEnd + PARAGRAPH.length)
    }
    if (this.buffer !== '' && idleMs > 0)
      this.idleTimer = setTimeout(() => {
        const end = findWritten(this.buffer)
        if (end >= minChars) this.emit(end)
      }, idleMs)
  }

  /** Sends what is left. Completes when all blocks were sent, or failed to be. */
  async flush(): Promise<void> {
    clearTimeout(this.idleTimer)
    this.emit(this.buffer.length)
    await this.lastSend
  }

  /** Forgets what was not sent yet. More may be pushed. */
  stop(): void {
    clearTimeout(this.idleTimer)
    this.buffer = ''
    this.openCode = ''
  }

  private emit(end: number) {
    const { text: block, openCode } = continueCode(this.buffer.slice(0, end), this.openCode)
    this.buffer = this.buffer.slice(end)
    this.openCode = openCode
    if (block === '') return
    this.blockCount++
    this.lastSend = this.lastSend.then(() => this.options.send(block)).catch(() => {})
  }
}
