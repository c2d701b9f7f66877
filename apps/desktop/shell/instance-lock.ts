import { createHash } from 'node:crypto'
import { accessSync, constants, lstatSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { ShellError } from './shell-types'

/** In bytes. Of a longer path the system takes the beginning, where no killed app's socket would be found. */
const SOCKET_PATH_LIMIT = 95
/** How long an app may take to end before a start that waits for it gives up, or to answer at all. */
const ENDING_LIMIT_MS = 60_000
const ANSWER_LIMIT_MS = 15_000
/** How network drives and those of other systems refuse a socket; each does it in its own way. */
const HOLDS_NO_SOCKETS = new Set<string | undefined>([
  'EPERM',
  'ENOTSUP',
  'EOPNOTSUPP',
  'ENOSYS',
  'EINVAL',
  'EIO',
])

/** What the app that runs says to a later start. */
type Answer = 'taken' | 'ending'

/** Hears the arguments of a later start; false when it is too late for them. */
export type ArgvListener = (argv: string[]) => boolean

export interface InstanceLock {
  release(): void
}

/**
 * Makes this process the only one on the folder; it hears the arguments of later starts. Undefined when
 * another one is: that one now has ours. One that is ending is waited for.
 */
export async function lockInstance(
  folder: string,
  argv: string[],
  onArgv: ArgvListener,
): Promise<InstanceLock | undefined> {
  const isWritable = canWriteTo(folder)
  let path = socketPath(folder)
  const patienceEnd = Date.now() + ENDING_LIMIT_MS
  for (;;) {
    if (path === temporaryPath(folder)) refuseOthersSocket(path)
    const found = identify(path)
    let told = await handOver(path, argv)
    if (found && told === undefined) {
      // Another start may have made it just now, and will listen in a moment.
      await sleep(20)
      told = await handOver(path, argv)
    }
    // An app of an earlier version takes them without a word. One that has ended just now listens no more.
    if (told === '' && (await isListening(path))) return undefined
    if (told === 'taken') return undefined
    if (told === 'ending') {
      if (Date.now() > patienceEnd) throw new ShellError('The app that was closed before does not end.')
      await sleep(100)
      continue
    }
    if (found) removeLeftover(path, found)
    const server = createServer({ allowHalfOpen: true }, (socket) => receive(socket, onArgv))
    const problem = await listen(server, path)
    if (!problem) {
      server.unref()
      return { release: () => server.close() }
    }
    const holdsNone = !isWritable || HOLDS_NO_SOCKETS.has(problem.code)
    if (holdsNone && path !== temporaryPath(folder)) path = temporaryPath(folder)
    // Otherwise another start was faster just now, or a killed app left its socket.
    else if (problem.code !== 'EADDRINUSE') throw problem
  }
}

/** Makes the folder if need be. It may be the first within the one that holds the user's secrets. */
export function canWriteTo(folder: string): boolean {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}

const nameOf = (folder: string) => createHash('sha256').update(folder).digest('hex').slice(0, 16)

const temporaryPath = (folder: string) => join(tmpdir(), `lumet-${nameOf(folder)}.sock`)

/** Anybody can write there: whoever listens would hear our links, which may hold the answer to a sign-in. */
function refuseOthersSocket(path: string): void {
  const owner = lstatSync(path, { throwIfNoEntry: false })?.uid
  if (owner === undefined || !process.getuid || owner === process.getuid()) return
  throw new ShellError(
    `${path} belongs to another user of this machine. The app can't start while it is there.`,
  )
}

function socketPath(folder: string): string {
  if (process.platform === 'win32') return `\\\\.\\pipe\\lumet-${nameOf(folder)}`
  const path = join(folder, 'instance.sock')
  return Buffer.byteLength(path) < SOCKET_PATH_LIMIT ? path : temporaryPath(folder)
}

/** Which socket is there: a new one is another, even if it got the number of the old one. */
function identify(path: string): string | undefined {
  // Nothing is left behind there, and a look would connect.
  if (process.platform === 'win32') return undefined
  try {
    const { ino, ctimeNs } = lstatSync(path, { bigint: true })
    return `${ino} ${ctimeNs}`
  } catch {
    return undefined
  }
}

/** A killed app leaves its socket behind, which keeps others from listening there. */
function removeLeftover(path: string, leftover: string): void {
  // Another start may have been faster, and this is its own.
  if (identify(path) !== leftover) return
  try {
    rmSync(path, { force: true, recursive: true })
  } catch {
    // On a read-only disk, another path is taken.
  }
}

function isListening(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => {
      socket.destroy()
      resolve(true)
    })
    socket.once('error', () => resolve(false))
  })
}

/** Nothing when nobody listens there, and an empty text when no answer comes. */
function handOver(path: string, argv: string[]): Promise<Answer | '' | undefined> {
  return new Promise((resolve, reject) => {
    let answer = ''
    const socket = connect(path)
    socket.setTimeout(ANSWER_LIMIT_MS, () => {
      reject(
        new ShellError('The app runs already, but does not answer. End its process, then start it again.'),
      )
      socket.destroy()
    })
    socket.setEncoding('utf8').on('data', (text: string) => (answer += text))
    socket.once('error', () => resolve(undefined))
    socket.once('connect', () => socket.end(JSON.stringify(argv)))
    socket.once('close', () => resolve(answer as Answer | ''))
  })
}

function receive(socket: Socket, onArgv: ArgvListener): void {
  const chunks: Buffer[] = []
  socket.on('error', () => {})
  socket.on('data', (chunk: Buffer) => chunks.push(chunk))
  socket.on('end', () => {
    let answer: Answer = 'taken'
    try {
      if (!onArgv(JSON.parse(Buffer.concat(chunks).toString()) as string[])) answer = 'ending'
    } catch {
      // Not one of ours.
    }
    socket.end(answer)
  })
}

/** Gives what kept it from listening. */
function listen(server: Server, path: string): Promise<NodeJS.ErrnoException | undefined> {
  return new Promise((resolve) => {
    server.once('error', resolve)
    server.listen({ path }, () => resolve(undefined))
  })
}
