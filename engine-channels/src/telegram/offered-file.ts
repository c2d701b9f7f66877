import type { Message } from 'grammy/types'

/** A file as a message offers it, before its download. */
export interface OfferedFile {
  fileId: string
  fileName: string
  type: 'image' | 'file' | 'audio' | 'video'
  mimeType: string
  /** Stands for the text when there is none, until the file has come. */
  placeholder: string
  /** For the log. */
  kind: string
  /** For the agent, when the file can't be had. */
  notice?: string
}

export function findFile({ photo, document, voice, video, audio }: Message): OfferedFile | undefined {
  // The sizes of a photo, the largest last.
  const largest = photo?.at(-1)
  if (largest)
    return {
      fileId: largest.file_id,
      fileName: 'photo.jpg',
      type: 'image',
      mimeType: 'image/jpeg',
      placeholder: '(image)',
      kind: 'photo',
    }
  const file = document ?? video ?? audio
  if (file) {
    const type = document ? 'file' : video ? 'video' : 'audio'
    const fileName = file.file_name ?? `${type}_${Date.now()}${video ? '.mp4' : ''}`
    return {
      fileId: file.file_id,
      fileName,
      type,
      mimeType: file.mime_type ?? 'application/octet-stream',
      placeholder: `(file: ${fileName})`,
      kind: type === 'file' ? 'document' : type,
      notice: `(User sent a file "${fileName}" but download failed)`,
    }
  }
  return (
    voice && {
      fileId: voice.file_id,
      fileName: `voice_${Date.now()}.ogg`,
      type: 'audio',
      mimeType: voice.mime_type ?? 'audio/ogg',
      placeholder: '(voice message)',
      kind: 'voice message',
      notice: '(User sent a voice message but download failed)',
    }
  )
}
