/*
 * Draws the attached files as a row of tiles that scrolls sideways. AttachmentPreview takes the
 * list from its parent and keeps nothing itself; each file goes to AttachmentBubble, which picks a
 * picture tile for images and a named tile for the rest, and adds the button to remove it. Removal
 * only reports a position, and the parent changes the list. Files still being read are known by
 * number alone, so each gets a spinner after the finished ones.
 */
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { nameWith } from '@lumet/ui/lib/name-with'
import { File, FileSpreadsheet, FileText, Image, X, type LucideIcon } from 'lucide-react'
import { memo } from 'react'
import { useTranslation } from 'react-i18next'

export interface AttachmentPreviewProps {
  attachments: FileAttachment[]
  /**
   * Gets the position in attachments, since two files may share a path.
   */
  onRemove: (index: number) => void
  /**
   * Takes the remove buttons away altogether instead of greying them.
   */
  disabled?: boolean
  loadingCount?: number
}

/** The files that go with the next message, and a place for each that is still being read. */
export const AttachmentPreview = memo(function AttachmentPreview({
  attachments,
  onRemove,
  disabled,
  loadingCount = 0,
}: AttachmentPreviewProps) {
  // With no files and a loadingCount of 2 the list is still drawn, with two spinners.
  if (attachments.length === 0 && loadingCount === 0) return null
  return (
    <ul className="flex gap-2 overflow-x-auto px-3 pt-3 pb-1">
      {attachments.map((attachment, index) => (
        <AttachmentBubble
          key={`${attachment.path}:${index}`}
          attachment={attachment}
          onRemove={disabled ? undefined : () => onRemove(index)}
        />
      ))}
      {Array.from({ length: loadingCount }, (_, index) => (
        <li
          key={`loading:${index}`}
          className="flex size-16 shrink-0 items-center justify-center rounded-lg bg-foreground/5"
        >
          <Spinner />
        </li>
      ))}
    </ul>
  )
})

function AttachmentBubble({ attachment, onRemove }: { attachment: FileAttachment; onRemove?: () => void }) {
  const { t } = useTranslation()
  return (
    <li className="group relative shrink-0">
      {attachment.type === 'image' ? <ImageTile {...attachment} /> : <FileTile {...attachment} />}
      {onRemove && (
        <button
          type="button"
          aria-label={nameWith(t('common.remove'), attachment.name)}
          onClick={onRemove}
          className="absolute top-1 right-1 flex size-5 items-center justify-center rounded-full bg-foreground text-background opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100"
        >
          <X className="size-3" />
        </button>
      )}
    </li>
  )
}

function ImageTile({ name, mimeType, base64, thumbnailBase64 }: FileAttachment) {
  // The whole picture comes first, the small one only if base64 is missing or empty. Without
  // either, an icon stands in, with the file's name as its label.
  const source = base64
    ? `data:${mimeType};base64,${base64}`
    : thumbnailBase64 && `data:image/png;base64,${thumbnailBase64}`
  return (
    <span className="flex size-16 items-center justify-center overflow-hidden rounded-lg bg-foreground/5 shadow-thin">
      {source ? (
        <img src={source} alt={name} className="picture-paper size-full object-cover" />
      ) : (
        <Image className="size-5 text-muted-foreground" aria-label={name} />
      )}
    </span>
  )
}

/**
 * Record demands an icon for each type, so a type added to FileAttachment fails to compile until
 * it has one here.
 */
const ICONS: Record<FileAttachment['type'], LucideIcon> = {
  image: Image,
  pdf: FileText,
  text: FileText,
  office: FileSpreadsheet,
  unknown: File,
}

function FileTile({ type, name, thumbnailBase64 }: FileAttachment) {
  const Icon = ICONS[type]
  return (
    <span className="flex h-16 items-center gap-2 rounded-lg bg-foreground/5 p-2 pr-4 shadow-thin">
      <span className="flex h-12 w-9 shrink-0 items-center justify-center overflow-hidden rounded-sm bg-background shadow-thin">
        {thumbnailBase64 ? (
          <img
            src={`data:image/png;base64,${thumbnailBase64}`}
            alt=""
            className="size-full object-cover object-top"
          />
        ) : (
          <Icon className="size-4 text-muted-foreground" />
        )}
      </span>
      <span className="max-w-[120px] text-xs">
        <span title={name} className="line-clamp-2 font-medium break-all">
          {name}
        </span>
        <span className="text-2xs text-muted-foreground">{getFileTypeLabel(name, type)}</span>
      </span>
    </span>
  )
}

/** Extensions are the same in every language. */
function getFileTypeLabel(name: string, type: string): string {
  // Takes one to five letters or digits after the last dot: a.tar.gz gives GZ. The eight letters
  // of notes.markdown are too many, so a text file of that name gives TEXT, and an unknown one
  // FILE.
  const extension = /\.([a-z\d]{1,5})$/i.exec(name)?.[1]
  return (extension ?? (type === 'unknown' ? 'file' : type)).toUpperCase()
}
