import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'

// Each chat has programs of its own, which remember things for it. Some run only once, such as those that lock their
// files: then chats share one.

interface Program {
  target: string
  ready: Promise<unknown>
  users: number
  /** Another program has the files that this one needs. */
  isHeld: boolean
}

const programs = new Map<Client, Program>()

/** So say servers of browsers and databases that start, and find only in a call that another program has their files. */
const HELD_BY_OTHER = /browser is already (in use|running)|could not set lock/i

export const isHeldByOther = ({ isError, content }: CallToolResult): boolean =>
  isError === true && HELD_BY_OTHER.test(JSON.stringify(content))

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
  programs.set(client, { target: JSON.stringify(start), ready, users: 1, isHeld: false })
  const withdraw = () => programs.delete(client)
  ready.then(() => onClientClosed(client, withdraw), withdraw)
}

export function noteHeld(client: Client, isHeld: boolean): void {
  const program = programs.get(client)
  if (program) program.isHeld = isHeld
}

/** Another program that was started alike and has its files, if there is one. Who joins it has to leave it, too. */
export async function joinProgram(start: object, own?: Client): Promise<Client | undefined> {
  const target = JSON.stringify(start)
  for (const [client, program] of programs) {
    if (client === own || program.target !== target || program.isHeld) continue
    program.users++
    await program.ready.catch(() => {})
    if (programs.has(client)) return client
  }
  return undefined
}

/** Ends a connection, unless others use it. */
export async function leaveClient(client: Client): Promise<void> {
  const program = programs.get(client)
  if (program && --program.users > 0) return
  programs.delete(client)
  await client.close()
}
