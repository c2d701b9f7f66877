/*
 * Draws mentions as small badges, singly or as a row that wraps. A badge shows an avatar if the
 * record that fits its type is at hand, then a label that is cut when long, and a remove button if
 * there is someone to tell. The row binds the id and type of a mention to its button, so a badge
 * needn't know its id.
 */
import type { MentionItemType } from '@lumet/shared/mentions/bracket-mentions'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { cn } from '@lumet/ui/lib/cn'
import { X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { SourceAvatar } from '@/components/icons/SourceAvatar'

export interface MentionBadgeProps {
  type: MentionItemType
  label: string
  /**
   * Used just when `type` is `skill`, as `source` is for its own type; without the record the
   * label stands alone.
   */
  skill?: LoadedSkill
  source?: LoadedSource
  onRemove?: () => void
  className?: string
}

/** A mention that stands outside of its text. */
export function MentionBadge({ type, label, skill, source, onRemove, className }: MentionBadgeProps) {
  const { t } = useTranslation()
  return (
    <span
      className={cn(
        'inline-flex h-6 items-center gap-1.5 rounded-md bg-foreground/6 px-2 text-xs',
        className,
      )}
    >
      {type === 'skill' && skill && <SkillAvatar skill={skill} size="xs" />}
      {type === 'source' && source && <SourceAvatar source={source} size="xs" />}
      <span className="max-w-[100px] truncate">{label}</span>
      {onRemove && (
        <button
          type="button"
          aria-label={t('common.remove')}
          className="-mr-1 rounded-sm p-0.5 text-muted-foreground hover:text-foreground"
          onClick={(event) => {
            // Keeps the click from also reaching a handler of what surrounds the badge.
            event.stopPropagation()
            onRemove()
          }}
        >
          <X className="size-3" />
        </button>
      )}
    </span>
  )
}

/**
 * An id need not be unique across types: the list's keys join both, so a skill and a source may
 * share one.
 */
export interface ParsedMention extends Pick<MentionBadgeProps, 'type' | 'label' | 'skill' | 'source'> {
  id: string
}

export interface ActiveMentionBadgesProps {
  mentions: ParsedMention[]
  /**
   * Gets the type as well, since the id alone may not tell which mention is meant. If it is
   * absent, the badges get no handler and so no button; a wrapper made regardless would show one
   * that does nothing.
   */
  onRemove?: (id: string, type: MentionItemType) => void
  className?: string
}

/** All that a text mentions. */
export function ActiveMentionBadges({ mentions, onRemove, className }: ActiveMentionBadgesProps) {
  if (mentions.length === 0) return null
  return (
    <div className={cn('flex flex-wrap gap-1.5', className)}>
      {mentions.map(({ id, ...mention }) => (
        <MentionBadge
          key={`${mention.type}:${id}`}
          {...mention}
          onRemove={onRemove && (() => onRemove(id, mention.type))}
        />
      ))}
    </div>
  )
}
