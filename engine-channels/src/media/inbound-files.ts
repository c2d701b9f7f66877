import { randomUUID } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'

/** Where all that people send is put, each file in a folder of its own. */
export function getChannelFilesFolder(): string {
  return join(tmpdir(), 'channel-files')
}

/** Saves a file that came with a message for the agent to open, and gives its path. Only the owner can read it. */
export async function saveInboundFile(content: Uint8Array, senderFileName: string): Promise<string> {
  const folder = join(getChannelFilesFolder(), randomUUID())
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, safeFileName(senderFileName))
  try {
    await writeFile(path, content, { mode: 0o600, flag: 'wx' })
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
  return path
}

function safeFileName(name: string): string {
  // The sender's system may separate folders by backslashes.
  const last = basename(name.replaceAll('\\', '/').replaceAll('\0', ''))
  return ['', '.', '..'].includes(last) ? `file_${Date.now()}` : last
}
