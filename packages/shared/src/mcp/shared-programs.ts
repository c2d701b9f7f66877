import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { isResting, type Use } from './held-by-other'

// Each chat has programs of its own, which remember things for it. Some run only once, such as those that lock their
// files: then chats share one. A browser is never shared: one chat would read and click on the pages of another.

interface Program extends Use {
  target: string
  ready: Promise<unknown>
  users: number
  /** Another program has the files that this one needs. */
  isHeld: boolean
  /** Nobody uses it any more, but it has its files until it has ended. */
  ending?: Promise<void>
}

const programs = new Map<Client, Program>()

export const countPrograms = (): number => programs.size

/** Besides whoever else wants to know. */
export function onClientClosed(client: Client, listener: () => void): void {
  const { onclose } = client
  client.onclose = () => {
    onclose?.()
    listener()
  }
}

/** `ready` tells when it has been greeted, or has failed. */
export function offerProgram(client: Client, start: object, ready: Promise<unknown>): void {
  const target = JSON.stringify(start)
  programs.set(client, { target, ready, users: 1, isHeld: false, openCalls: 0, lastUsed: Date.now() })
  const withdraw = () => programs.delete(client)
  ready.then(() => onClientClosed(client, withdraw), withdraw)
}

/** Gives the way to say that the call has ended. */
export function noteCall(client: Client): () => void {
  const program = programs.get(client)
  if (!program) return () => {}
  program.openCalls++
  return () => {
    program.openCalls--
    program.lastUsed = Date.now()
  }
}

export function noteHeld(client: Client, isHeld: boolean): void {
  const program = programs.get(client)
  if (program) program.isHeld = isHeld
}

/** Another program that was started alike and has its files, if there is one. Who joins it has to leave it, too. */
export async function joinProgram(start: object, own?: Client): Promise<Client | undefined> {
  const target = JSON.stringify(start)
  for (const [client, program] of programs) {
    if (client === own || program.target !== target || program.isHeld || program.ending) continue
    program.users++
    await program.ready.catch(() => {})
    if (programs.has(client) && !program.ending) return client
  }
  return undefined
}

/** Those that were started alike and still run. */
export function listAlike(start: object): [Client, Program][] {
  const target = JSON.stringify(start)
  return [...programs].filter(([, program]) => program.target === target)
}

/** Whether one of these kept its files only until now, so that another program may have them. */
export async function waitForEnds(others: ReturnType<typeof listAlike>): Promise<boolean> {
  const ending = others.flatMap(([, program]) => program.ending ?? [])
  await Promise.allSettled(ending)
  return ending.length > 0
}

/** Ends a connection, unless others use it. */
export async function leaveClient(client: Client): Promise<void> {
  const program = programs.get(client)
  if (program && --program.users > 0) return
  await endProgram(client, program)
}

/** Whether others that were started alike were at rest, and have let go of their files for this one. */
export async function endResting(start: object, own: Client): Promise<boolean> {
  const resting = listAlike(start).filter(([client, program]) => client !== own && isResting(program))
  await Promise.allSettled(resting.map(([client, program]) => endProgram(client, program)))
  return resting.length > 0
}

async function endProgram(client: Client, program?: Program): Promise<void> {
  const ending = client.close()
  if (program) program.ending = ending
  try {
    await ending
  } finally {
    programs.delete(client)
  }
}
