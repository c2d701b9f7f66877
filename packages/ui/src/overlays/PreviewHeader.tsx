/*
 * Draws the bar at the top of a preview, with a badge, a title, a subtitle and buttons. The title
 * is split into a folder and the rest, so that the folder can shrink first and the name stays
 * readable. In a narrow bar, measured by its own width and not the window's, the folder and the
 * subtitle disappear, and a badge with an icon keeps its label for screen readers only.
 */
import { attachmentName } from '@lumet/core/attachment-name'
import { X, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../controls/IconButton'
import { cn } from '../lib/cn'

/**
 * The keys also make up PreviewBadgeVariant, so an entry added here can be used at once.
 */
const PREVIEW_BADGE_VARIANTS = {
  gray: 'bg-foreground/7 text-muted-foreground',
  blue: 'bg-blue-500/12 text-blue-700 dark:text-blue-300',
  green: 'bg-success/12 text-success-text',
  orange: 'bg-info/16 text-info-text',
  red: 'bg-destructive/12 text-destructive-text',
  purple: 'bg-accent/12 text-accent-text',
}

export type PreviewBadgeVariant = keyof typeof PREVIEW_BADGE_VARIANTS

export interface PreviewHeaderBadgeProps {
  label: string
  icon?: LucideIcon
  variant?: PreviewBadgeVariant
}

/**
 * The label is hidden in a narrow bar only if there is an icon; otherwise nothing of the badge
 * would be left to see.
 */
export function PreviewHeaderBadge({ label, icon: Icon, variant = 'gray' }: PreviewHeaderBadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-6 max-w-52 shrink-0 items-center gap-1.5 rounded-md px-2 text-xs font-medium',
        PREVIEW_BADGE_VARIANTS[variant],
      )}
    >
      {Icon && <Icon className="size-3.5 shrink-0" />}
      <span className={cn('truncate', Icon && '@max-md/preview:sr-only')}>{label}</span>
    </span>
  )
}

export interface PreviewHeaderProps {
  /** A path keeps its end in sight when there is too little room. */
  title: string
  subtitle?: string
  badge?: ReactNode
  /** Buttons before the closing one. */
  actions?: ReactNode
  /**
   * Without it, the bar has no closing button.
   */
  onClose?: () => void
  className?: string
}

/** A whole path may hold blanks; in a command, the next path or option begins behind one. */
const FOLDER = /^((([a-z]:|~)?[/\\]((?! [-/\\]).)*)|[^\s<>]*)[/\\]/i

export function PreviewHeader({ title, subtitle, badge, actions, onClose, className }: PreviewHeaderProps) {
  const { t } = useTranslation()
  // The match ends with a slash, so cutting off its length leaves the name: "/home/me/a b/c.txt"
  // gives "/home/me/a b/" and "c.txt". In "/bin/cat /etc/hosts" it stops before the blank and
  // gives "/bin/". "cat src/a.ts" has a blank before its first slash, so there is no match and the
  // whole title stays.
  const folder = FOLDER.exec(title)?.[0] ?? ''
  // The inner bdi keeps the folder reading from left to right; the direction around it only
  // decides which end is cut.
  return (
    <header
      className={cn(
        'titlebar-no-drag @container/preview flex h-12 shrink-0 items-center gap-2.5 pr-2.5 pl-3 shadow-bottom-border-thin',
        className,
      )}
    >
      {badge}
      <div className="flex min-w-0 flex-1 items-baseline gap-2.5 text-sm">
        <span className="flex min-w-0 shrink-[99] select-text" title={title}>
          {folder && (
            // Written from right to left, a text is cut at its start.
            <span
              dir="rtl"
              className="min-w-0 shrink-[99] truncate text-muted-foreground @max-md/preview:hidden"
            >
              <bdi dir="ltr">{folder}</bdi>
            </span>
          )}
          <span className="max-w-full shrink-0 truncate font-medium">
            {attachmentName(title.slice(folder.length))}
          </span>
        </span>
        {subtitle && (
          <span className="min-w-0 truncate text-xs text-muted-foreground @max-md/preview:hidden">
            {subtitle}
          </span>
        )}
      </div>
      <div className="flex shrink-0 items-center gap-0.5">
        {actions}
        {onClose && <IconButton icon={X} label={t('common.close')} onClick={onClose} />}
      </div>
    </header>
  )
}
