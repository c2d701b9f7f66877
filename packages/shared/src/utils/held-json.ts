import { closeSync, fstatSync, mkdirSync, openSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { diskFullError, isDiskFull } from './storage-problems'
import { loadStoredJson, replaceStoredJson } from './stored-json'

export interface HeldJsonParts<Value> {
  path: string
  isUsable: (stored: unknown) => boolean
  /** What the file's content means; nothing stands for a missing or damaged file. */
  parse: (stored: unknown) => Value
  /** Told when the file can't be read now. Until it can, it seems empty, and no change gets through. */
  onUnreadable: (error: unknown) => void
  mode?: number
  keepsCopy?: boolean
}

/** A file that this process alone changes: read once, as soon as that is possible, and kept in memory from then on. */
export class HeldJson<Value extends object> {
  private held: Value | undefined

  constructor(private readonly parts: HeldJsonParts<Value>) {}

  get(): Value {
    try {
      return this.read()
    } catch (error) {
      this.parts.onUnreadable(error)
      return this.parts.parse(undefined)
    }
  }

  /** False while `get` gives nothing only for want of the file. */
  isReadable(): boolean {
    try {
      this.read()
      return true
    } catch {
      return false
    }
  }

  /** Raises, and changes nothing, when the file can't be read or written now. */
  change(next: (value: Value) => Value): Value {
    const { path, isUsable, mode, keepsCopy } = this.parts
    const value = next(this.read())
    mkdirSync(dirname(path), { recursive: true })
    replaceStoredJson(path, value, isUsable, { mode, keepsCopy })
    this.held = value
    return value
  }

  /**
   * The same for a change that only takes something away. A full disk takes no new file: there, what is left goes into the
   * place of the old content.
   */
  shrink(next: (value: Value) => Value): void {
    try {
      this.change(next)
    } catch (error) {
      if (!isDiskFull(error)) throw error
      const value = next(this.read())
      overwriteSync(this.parts.path, JSON.stringify(value))
      this.held = value
    }
  }

  private read(): Value {
    const { path, isUsable, parse, keepsCopy } = this.parts
    this.held ??= parse(loadStoredJson(path, isUsable, { keepsCopy }))
    return this.held
  }
}

/** Takes no new space. The rest of the file is blank. */
function overwriteSync(path: string, text: string): void {
  const file = openSync(path, 'r+')
  try {
    const content = Buffer.alloc(fstatSync(file).size, ' ')
    if (Buffer.byteLength(text) > content.length) throw diskFullError(path)
    content.write(text)
    writeSync(file, content, 0, content.length, 0)
  } finally {
    closeSync(file)
  }
}
