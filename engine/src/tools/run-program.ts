import { createOutputDecoder } from '@lumet/core/decode-output'
import type { Socket } from 'node:net'
import { endGroup, spawnGroup } from '../process-groups'
import { createOutputCollector } from '../shorten-text'

export interface ProgramRun {
  command: string
  args: string[]
  cwd: string
  signal: AbortSignal
  timeoutMs?: number
  /** In place of the engine's own environment. */
  env?: NodeJS.ProcessEnv
  /** What it can read from its standard input. */
  input?: string
}

export interface ProgramResult {
  /** The beginning of what it wrote to its standard error, which is in the output too. */
  complaint: string
  /** Both outputs as they came, cut in the middle when long. */
  output: string
  exitCode: number | null
  isTimedOut: boolean
  /** Something that it left running may print on, which nobody reads. */
  isOutputOpen: boolean
}

/** With what it had printed, which nobody has checked yet: a search also finds what the agent may not read. */
export class StoppedProgram extends Error {
  constructor(readonly output: string) {
    super('The program was stopped')
  }
}

/** What a program left in the background may hold its output open for ever. */
const OUTPUT_GRACE_MS = 200

/** Some programs complain for each file. */
const MAX_COMPLAINT = 1000

export function runProgram(run: ProgramRun): Promise<ProgramResult> {
  const { command, args, cwd, signal, timeoutMs, env, input } = run
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const stdio = [input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'] as const
    const child = spawnGroup(command, args, { cwd, env, stdio: [...stdio] })
    // It need not read its input.
    child.stdin?.on('error', () => {}).end(input)
    const collector = createOutputCollector()
    let isDone = false
    let isTimedOut = false
    let isOutputOpen = true
    let complaint = ''
    const outputs = [child.stdout, child.stderr].map((stream) => {
      const decoder = createOutputDecoder()
      // Read on to the end, or a program in the background would stop at its next line.
      stream?.on('data', (bytes: Buffer) => {
        if (isDone) return
        collector.add(decoder.read(bytes))
        if (stream === child.stderr && complaint.length < MAX_COMPLAINT) complaint += bytes.toString()
      })
      return decoder
    })
    // Without a terminal, editors wait there for keys. On Windows this would end the output, too.
    if (process.platform !== 'win32') (child.stderr as Socket | null)?.end()
    const end = () => child.pid !== undefined && endGroup(child.pid)
    signal.addEventListener('abort', end)
    const stopLate = () => {
      // It may have ended in time, while this process was suspended or busy.
      if (child.exitCode !== null || child.signalCode !== null) return
      isTimedOut = true
      end()
    }
    const timer = timeoutMs ? setTimeout(() => setImmediate(stopLate), timeoutMs) : undefined

    function finish(exitCode: number | null, error?: Error) {
      if (isDone) return
      isDone = true
      for (const decoder of outputs) collector.add(decoder.end())
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      if (signal.aborted) reject(new StoppedProgram(collector.text()))
      else if (error) reject(error)
      else resolve({ output: collector.text(), complaint, exitCode, isTimedOut, isOutputOpen })
    }
    child.on('error', (error) => finish(null, error))
    // What came while this process was busy elsewhere is read before the immediate.
    child.on('exit', (exitCode) => setTimeout(() => setImmediate(finish, exitCode), OUTPUT_GRACE_MS))
    child.on('close', (exitCode) => {
      isOutputOpen = false
      finish(exitCode)
    })
  })
}
