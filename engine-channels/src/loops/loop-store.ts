import { isRecord } from '@lumet/core/is-record'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isSessionTarget, type SessionTarget } from '../envelope'
import { writePrivateFile } from '../files/private-files'
import { isSameTarget, type ChannelLoop, type ChannelLoopInput } from './channel-loop'

const TEXTS = ['id', 'channelName', 'cwd', 'cron', 'prompt', 'createdBy', 'createdAt']
const OPTIONAL_TEXTS = [
  ...['label', 'lastFiredAt', 'lastFinishedAt', 'lastResultPreview', 'lastError', 'runningSince'],
]

function isStoredLoop(value: unknown): value is Omit<ChannelLoop, 'runCount'> & { runCount?: number } {
  if (!isRecord(value)) return false
  return (
    TEXTS.every((name) => typeof value[name] === 'string') &&
    OPTIONAL_TEXTS.every((name) => ['string', 'undefined'].includes(typeof value[name])) &&
    isSessionTarget(value.target) &&
    [value.recurring, value.enabled].every((flag) => typeof flag === 'boolean') &&
    [undefined, 'ok', 'error'].includes(value.lastStatus as string | undefined) &&
    typeof value.consecutiveFailures === 'number' &&
    ['number', 'undefined'].includes(typeof value.runCount)
  )
}

export type LoopPatch = { [Name in keyof ChannelLoop]?: ChannelLoop[Name] | undefined }

/**
 * The scheduled prompts of all channels. Every operation reads the file anew and is done with it before anything else
 * runs, so that none undoes another.
 */
export class ChannelLoopStore {
  constructor(
    private readonly filePath: string,
    private readonly idFactory: () => string = randomUUID,
  ) {}

  async list(): Promise<ChannelLoop[]> {
    return this.read()
  }

  async listForTarget(channelName: string, target: SessionTarget): Promise<ChannelLoop[]> {
    return this.read().filter((loop) => isOf(loop, channelName, target))
  }

  async create(input: ChannelLoopInput): Promise<ChannelLoop> {
    return (await this.createForTarget(input, Infinity))!
  }

  /** Gives none when the chat has that many enabled loops already. */
  async createForTarget(input: ChannelLoopInput, maxEnabledLoops: number): Promise<ChannelLoop | undefined> {
    const loops = this.read()
    const enabled = loops.filter((loop) => loop.enabled && isOf(loop, input.channelName, input.target))
    if (enabled.length >= maxEnabledLoops) return undefined
    const loop: ChannelLoop = {
      id: freeId(this.idFactory(), loops),
      ...input,
      enabled: true,
      createdAt: new Date().toISOString(),
      consecutiveFailures: 0,
      runCount: 0,
    }
    this.write([...loops, loop])
    return loop
  }

  /** A field that is given as undefined is removed. False when there is no such loop. */
  async update(id: string, patch: LoopPatch): Promise<boolean> {
    const loops = this.read()
    if (!loops.some((loop) => loop.id === id)) return false
    this.write(loops.map((loop) => (loop.id === id ? { ...loop, ...patch } : loop)))
    return true
  }

  /** The loop stays, but runs no more. */
  disable(id: string): Promise<boolean> {
    return this.update(id, { enabled: false })
  }

  private read(): ChannelLoop[] {
    if (isAbsent(this.filePath)) return []
    const text = readFileSync(this.filePath, 'utf8')
    let value: unknown
    try {
      value = JSON.parse(text)
    } catch {
      throw new Error(`Malformed JSON in ${this.filePath}; fix or delete the file.`)
    }
    if (!Array.isArray(value))
      throw new Error(`Expected a JSON array in ${this.filePath}; fix or delete the file.`)
    return value.flatMap((one: unknown, index) => {
      if (isStoredLoop(one)) return [{ ...one, runCount: one.runCount ?? 0 }]
      console.error(`Invalid channel loop at index ${index} in ${this.filePath}: ${JSON.stringify(one)}`)
      return []
    })
  }

  private write(loops: ChannelLoop[]) {
    writePrivateFile(this.filePath, JSON.stringify(loops, null, 2))
  }
}

function isOf(loop: ChannelLoop, channelName: string, target: SessionTarget): boolean {
  return loop.channelName === channelName && isSameTarget(loop.target, target)
}

function freeId(wanted: string, loops: ChannelLoop[]): string {
  const taken = new Set(loops.map(({ id }) => id))
  let id = wanted
  for (let i = 1; taken.has(id); i++) id = `${wanted}-${i}`
  return id
}
