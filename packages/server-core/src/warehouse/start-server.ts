import { endWithApp } from '@lumet/shared/utils/end-with-app'
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process'
import type { Socket } from 'node:net'
import { buildTavrelMcpCommand } from './server-launch'

type Server = ChildProcessWithoutNullStreams

/** As long as people read one result before they ask for the next. */
const KEPT_MS = 5 * 60_000

let waiting: { server: Server; launch: string } | undefined

/** The one that was prepared for this, or a new one. */
export function startServer(given: Record<string, string>): Server {
  const launch = describeLaunch(given)
  if (waiting?.launch !== launch) return spawnServer(launch)
  const { server } = waiting
  waiting = undefined
  for (const part of partsOf(server)) part.ref()
  return server
}

/**
 * Starting takes longer than most queries, so the next server starts while the user still reads the last answer. It has
 * seen no call yet, and reads the data sources only with its own.
 */
export function prepareServer(given: Record<string, string>): void {
  const launch = describeLaunch(given)
  if (waiting?.launch === launch) return
  waiting?.server.kill('SIGKILL')
  const server = spawnServer(launch)
  const own = { server, launch }
  waiting = own
  const forget = () => {
    if (waiting === own) waiting = undefined
  }
  server.once('error', forget).once('exit', forget)
  // This process need not stay for it.
  for (const part of partsOf(server)) part.unref()
  setTimeout(() => {
    if (waiting !== own) return
    forget()
    server.kill('SIGKILL')
  }, KEPT_MS).unref()
}

function partsOf(server: Server): { ref(): void; unref(): void }[] {
  return [
    server,
    ...[server.stdin, server.stdout, server.stderr].map((stream) => stream as unknown as Socket),
  ]
}

function describeLaunch(given: Record<string, string>): string {
  // Users may have a database set there for other programs, which no call has asked for, and the home of another Python.
  const env = { ...process.env, TAVREL_DATABASE: undefined, PYTHONHOME: undefined, ...given }
  return JSON.stringify({ ...buildTavrelMcpCommand(), env })
}

function spawnServer(launch: string): Server {
  const { command, args, env } = JSON.parse(launch) as {
    command: string
    args: string[]
    env: NodeJS.ProcessEnv
  }
  const server = spawn(command, args, { env, windowsHide: true })
  endWithApp(server)
  return server
}
