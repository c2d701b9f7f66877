/*
 * Guesses which user messages the image files in a session's attachment folder belong to, by
 * comparing each file's time of change with the times of the messages. The images are listed in
 * order of name, each goes to the nearest message within the window, and copies of those messages
 * are returned with their images. An error while reading the folder or a file goes up to the
 * caller.
 */
import { readRegularFileSync } from '@lumet/shared/utils/regular-files'
import type { Message, StoredAttachment } from '@lumet/shared/sessions/message-types'
import { getSessionAttachmentsPath } from '@lumet/shared/sessions/session-folders'
import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync, statSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { ManagedSession } from '../managed-session'
import { isEngineHistoryId } from './own-messages'

const MATCH_WINDOW_MS = 5 * 60 * 1000

/**
 * Also decides which files count as images. The keys are in lower case, so extensions must be
 * lowered before the lookup.
 */
const IMAGE_TYPES: Record<string, string> = {
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.gif': 'image/gif',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
}

/**
 * Puts "image 2" before "image 10" and ignores case.
 */
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

interface ImageFile {
  modifiedAt: number
  attachment: StoredAttachment
}

/**
 * Older versions kept the images of a session that the engine remembers, but not which message had which. The user
 * messages from about the time of each image file, with the images.
 */
export function findLegacyAttachments(managed: ManagedSession, history: readonly Message[]): Message[] {
  const folder = getSessionAttachmentsPath(managed.workspace.rootPath, managed.id)
  if (!existsSync(folder)) return []
  // A message that its window named has a record of its own. An image of about its time was never sent.
  const users = history.filter(
    ({ role, id }) => role === 'user' && isEngineHistoryId(id, managed.sdkSessionId),
  )
  // Keyed by the message object, so several images can gather on one message, in order of name.
  const found = new Map<Message, StoredAttachment[]>()
  for (const { attachment, modifiedAt } of listImages(folder)) {
    const distance = (message: Message): number => Math.abs(message.timestamp - modifiedAt)
    // With messages at minutes 0 and 4 and a file from minute 3, both are in the window and the
    // second wins. Of two equally near, the earlier in the history wins, as the sort is stable.
    const [nearest] = users
      .filter((message) => distance(message) <= MATCH_WINDOW_MS)
      .sort((a, b) => distance(a) - distance(b))
    // An image with no message in the window is left out.
    if (nearest) found.set(nearest, [...(found.get(nearest) ?? []), attachment])
  }
  // The copies keep their ids, by which the merge finds the engine's messages again.
  return [...found].map(([message, attachments]) => ({ ...message, attachments }))
}

function listImages(folder: string): ImageFile[] {
  return readdirSync(folder)
    .filter((file) => extname(file).toLowerCase() in IMAGE_TYPES && !file.includes('_thumb.'))
    .map((file) => readImageFile(folder, file))
    .sort((a, b) => byName.compare(a.attachment.name, b.attachment.name) || a.modifiedAt - b.modifiedAt)
}

function readImageFile(folder: string, file: string): ImageFile {
  const storedPath = join(folder, file)
  const { size, mtimeMs } = statSync(storedPath)
  // A name may start with an id of 36 characters and an underscore, which are cut off for display.
  // Any other file keeps its whole name and gets a new random id at each reading.
  const id = /^([\da-f-]{36})_/i.exec(file)?.[1]
  // Without an id this path means nothing, so it is used below only when there is one.
  const thumbnailPath = join(folder, `${id}_thumb.png`)
  return {
    modifiedAt: mtimeMs,
    attachment: {
      id: id ?? randomUUID(),
      type: 'image',
      name: id ? file.slice(id.length + 1) : file,
      mimeType: IMAGE_TYPES[extname(file).toLowerCase()]!,
      size,
      storedPath,
      ...(id &&
        existsSync(thumbnailPath) && {
          thumbnailPath,
          thumbnailBase64: readRegularFileSync(thumbnailPath).toString('base64'),
        }),
    },
  }
}
