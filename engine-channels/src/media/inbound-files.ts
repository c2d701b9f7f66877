import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { fitFileName } from '@lumet/shared/utils/fit-file-name'
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'

const KEPT_MS = 24 * 60 * 60_000

/** Where all that people send is put, each file in a folder of its own. No other user of the machine gets there. */
export function getChannelFilesFolder(): string {
  return join(getOrvanConfigDir(), 'channel-files')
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

/** A chat may come back to a file after the turn that it came with, but not for ever. */
export async function removeOldFiles(): Promise<void> {
  const folder = getChannelFilesFolder()
  const names = await readdir(folder).catch(() => [])
  await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name)
      try {
        if (Date.now() - (await stat(path)).mtimeMs > KEPT_MS) await rm(path, { recursive: true })
      } catch {
        // A channel has removed it.
      }
    }),
  )
}

function safeFileName(name: string): string {
  // The sender's system may separate folders by backslashes.
  const last = basename(name.replaceAll('\\', '/').replaceAll('\0', ''))
  return ['', '.', '..'].includes(last) ? `file_${Date.now()}` : fitFileName(last)
}
