/*
 * Starts an isolated command, feeds it its input and resolves with its exit code, duration and
 * bounded output once its streams have closed. The time limit, the abort signal and a short wait
 * after the exit each lead to the same kill of the whole process group. A script that fails or is
 * killed still resolves; a command that can't be started rejects.
 */
import { endWithApp } from '@lumet/shared/utils/end-with-app'
import {
  spawn,
  type ChildProcess,
  type ChildProcessWithoutNullStreams,
  type StdioOptions,
} from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import type { IsolatedCommand } from './isolation'

export interface ScriptRun {
  /** Null for a script that was killed. */
  exitCode: number | null
  isTimedOut: boolean
  durationMs: number
  stdout: CapturedText
  stderr: CapturedText
}

export interface CapturedText {
  text: string
  /**
   * True only if more than the allowed number of characters came in; output of exactly that length
   * is whole.
   */
  isCut: boolean
}

interface RunOptions {
  cwd: string
  env: Record<string, string>
  timeLimitMs: number
  maxOutputChars: number
  stdin?: string
  /** Ends the script at once. */
  signal?: AbortSignal
}

/** What a script leaves behind may hold its streams open for ever. */
const WAIT_FOR_STREAMS_MS = 1000

export async function runIsolated(
  { command, args, filter }: IsolatedCommand,
  { cwd, env, timeLimitMs, maxOutputChars, stdin = '', signal }: RunOptions,
): Promise<ScriptRun> {
  signal?.throwIfAborted()
  const startedAt = performance.now()
  // The filter's pipe must stay at index 3, the descriptor that bwrap is told to read by --seccomp
  // 3.
  const stdio: StdioOptions = ['pipe', 'pipe', 'pipe', filter ? 'pipe' : 'ignore']
  // detached gives the child a process group of its own, whose id is its pid. killSandboxProcess
  // depends on that.
  const options = { cwd, env, detached: true, stdio }
  const child = spawn(command, args, options) as ChildProcessWithoutNullStreams
  endWithApp(child)
  const filterStream = child.stdio[3] as Writable | null
  filterStream?.on('error', () => {}).end(filter)
  const stdout = capture(child.stdout, maxOutputChars)
  const stderr = capture(child.stderr, maxOutputChars)
  // A script need not read what it is given.
  child.stdin.on('error', () => {})
  child.stdin.end(stdin)
  let isTimedOut = false
  const limit = setTimeout(() => {
    isTimedOut = true
    killSandboxProcess(child)
  }, timeLimitMs)
  const stop = () => killSandboxProcess(child)
  signal?.addEventListener('abort', stop)
  let patience: NodeJS.Timeout | undefined
  // exit comes when the main process ends, but close waits for the streams. A process that left
  // the group survives the kill, so the streams are destroyed as well to let close come.
  child.once('exit', () => {
    patience = setTimeout(() => {
      killSandboxProcess(child)
      child.stdout.destroy()
      child.stderr.destroy()
    }, WAIT_FOR_STREAMS_MS)
  })
  try {
    const exitCode = await new Promise<number | null>((resolve, reject) => {
      child.once('error', reject)
      child.once('close', resolve)
    })
    // Counted up to close, so it can include the wait after the exit.
    const durationMs = Math.round(performance.now() - startedAt)
    return { exitCode, isTimedOut, durationMs, stdout: stdout(), stderr: stderr() }
  } finally {
    signal?.removeEventListener('abort', stop)
    clearTimeout(limit)
    clearTimeout(patience)
  }
}

/** Keeps the beginning only: a script may print without end. */
function capture(stream: Readable, maxChars: number): () => CapturedText {
  let text = ''
  stream.setEncoding('utf8')
  stream.on('data', (chunk: string) => {
    // Later chunks are still read and dropped; otherwise a full pipe would block the script. The
    // chunk that passes the limit is kept, for isCut to see.
    if (text.length <= maxChars) text += chunk
  })
  return () => ({ text: text.slice(0, maxChars), isCut: text.length > maxChars })
}

function killSandboxProcess({ pid }: ChildProcess): void {
  // A program that failed to start has no pid.
  if (pid === undefined) return
  try {
    process.kill(-pid, 'SIGKILL')
  } catch {
    // All of it has ended.
  }
}
