/*
 * Draws a mention as a small inline label with an icon. The badge's own icon goes before the one
 * for its type, and a collapsed label before the full one.
 */
import type { ContentBadge } from '@lumet/core/text-elements'
import { Database, FileText, Folder, Info, Slash, Sparkles, type LucideIcon } from 'lucide-react'
import { InlineIcon } from './InlineIcon'

/**
 * Typed by the badge's types, so a new type does not compile until it has an icon here; the lookup
 * below has no fallback.
 */
const ICONS: Record<ContentBadge['type'], LucideIcon> = {
  source: Database,
  skill: Sparkles,
  context: Info,
  command: Slash,
  file: FileText,
  folder: Folder,
}

export interface MessageBadgeProps {
  badge: ContentBadge
  onFileClick?: (path: string) => void
}

/** A mention inside of a text; one of a file opens it. */
export function MessageBadge({ badge, onFileClick }: MessageBadgeProps) {
  const { type, label, collapsedLabel, iconDataUrl, filePath, rawText } = badge
  const Icon = ICONS[type]
  const content = (
    <>
      {iconDataUrl ? (
        <InlineIcon icon={iconDataUrl} />
      ) : (
        <Icon className="size-3 shrink-0 text-muted-foreground" />
      )}
      <span className="truncate">{collapsedLabel || label}</span>
    </>
  )
  const look =
    'inline-flex max-w-60 items-center gap-1 rounded-sm bg-background px-1.5 align-baseline text-[0.92em] leading-[1.5] shadow-thin'
  // A button needs both a path and someone to open it. Otherwise it is plain text with the raw
  // text as its tooltip, except for context, which gets none.
  if (!filePath || !onFileClick) {
    return (
      <span className={look} title={type === 'context' ? undefined : rawText}>
        {content}
      </span>
    )
  }
  return (
    <button type="button" className={look} title={filePath} onClick={() => onFileClick(filePath)}>
      {content}
    </button>
  )
}
