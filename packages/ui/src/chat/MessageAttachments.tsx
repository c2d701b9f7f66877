/*
 * Shows a sent message's attachments as a row of buttons, each with a small picture or an icon and
 * name. A press hands the stored path, not the shown name, to the owner; without a handler it does
 * nothing.
 */
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { File, FileImage, FileText } from 'lucide-react'

const ICONS = { image: FileImage, pdf: FileText, office: FileText, text: FileText }

export interface MessageAttachmentsProps {
  attachments: StoredAttachment[]
  onFileClick?: (path: string) => void
}

export function MessageAttachments({ attachments, onFileClick }: MessageAttachmentsProps) {
  return (
    <ul className="flex flex-wrap justify-end gap-2">
      {attachments.map((attachment) => (
        <li key={attachment.id} className="max-w-full">
          <button
            type="button"
            title={attachment.name}
            onClick={() => onFileClick?.(attachment.storedPath)}
            className="block max-w-full overflow-hidden rounded-lg bg-user-message-bubble text-left shadow-thin"
          >
            <Preview {...attachment} />
          </button>
        </li>
      ))}
    </ul>
  )
}

function Preview({ type, name, thumbnailBase64 }: StoredAttachment) {
  // An image without a thumbnail falls through to the icon and name below, like any other file.
  if (type === 'image' && thumbnailBase64) {
    return (
      <img
        src={`data:image/png;base64,${thumbnailBase64}`}
        alt={name}
        className="picture-paper size-20 object-cover"
      />
    )
  }
  // The fallback covers a type that has no entry in the table.
  const Icon = ICONS[type] ?? File
  return (
    <span className="flex h-9 items-center gap-2 px-3 text-sm">
      <Icon className="size-4 shrink-0 text-muted-foreground" />
      <span className="max-w-52 truncate">{name}</span>
    </span>
  )
}
