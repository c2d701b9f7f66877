/*
 * Checks, reads and encrypts one image, asks the bot API for an upload target, stores the
 * encrypted bytes there and sends the user an item with the reference and the key. The steps build
 * on each other's results, so a failure before the last one means that no item is sent.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { getUploadUrl, MessageItemType, sendItem, type BotAccess } from './bot-api'
import { encryptFile, uploadToCdn } from './file-store'
import { validateImagePath } from './image-check'

export interface ImageToSend {
  to: string
  contextToken: string
  path: string
  workspaceFolders: string[]
}

/** Puts an image, encrypted, into the media store and sends the user the way to it. */
export async function sendImage(access: BotAccess, storeUrl: string, image: ImageToSend): Promise<void> {
  const { to, contextToken, path, workspaceFolders } = image
  const content = await readFile(await validateImagePath(path, workspaceFolders))
  const key = randomBytes(16)
  const hexKey = key.toString('hex')
  const fileKey = randomBytes(16).toString('hex')
  const encrypted = encryptFile(content, key)
  // rawsize and the MD5 describe the plain image, filesize the padded one: 12 bytes give rawsize
  // 12 and filesize 16.
  const target = await getUploadUrl(access, {
    filekey: fileKey,
    media_type: 1,
    to_user_id: to,
    rawsize: content.length,
    rawfilemd5: createHash('md5').update(content).digest('hex'),
    filesize: encrypted.length,
    no_need_thumb: true,
    aeskey: hexKey,
  })
  const reference = await uploadToCdn(storeUrl, target, fileKey, encrypted)
  // aeskey is the 32 hex digits themselves; aes_key is the Base64 of that text, the second form
  // that parseAesKey reads.
  await sendItem(access, to, contextToken, {
    type: MessageItemType.IMAGE,
    image_item: {
      aeskey: hexKey,
      mid_size: encrypted.length,
      media: {
        encrypt_query_param: reference,
        aes_key: Buffer.from(hexKey).toString('base64'),
        encrypt_type: 1,
      },
    },
  })
}
