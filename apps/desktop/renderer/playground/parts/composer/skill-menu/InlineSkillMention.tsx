/*
 * Draws the skill menu at the caret from the state of `useInlineSkillMention`, and keeps none
 * itself. A pick goes to the host as a slug; the text isn't changed here, so the host calls
 * `menu.pick` for that.
 */
import { useTranslation } from 'react-i18next'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { InlineMenu } from '@/components/composer/inline-menu/InlineMenu'
import type { InlineSkillMentionState } from './use-inline-skill-mention'

export interface InlineSkillMentionProps {
  menu: InlineSkillMentionState
  onSelect: (slug: string) => void
}

export function InlineSkillMention({ menu, onSelect }: InlineSkillMentionProps) {
  const { t } = useTranslation()
  const { isOpen, filter, point, skills, close } = menu
  // The filter is the menu's key below, so typing mounts the menu anew and nothing it remembers
  // outlives the list it was for.
  if (!isOpen) return null
  return (
    <InlineMenu
      key={filter}
      label={t('common.skill')}
      point={point}
      minWidth={240}
      maxWidth={320}
      sections={[{ id: 'skills', items: skills.map((skill) => ({ id: skill.slug, skill })) }]}
      onPick={({ id }) => onSelect(id)}
      close={close}
      renderItem={({ skill }) => (
        <>
          <SkillAvatar skill={skill} size="sm" />
          <span className="shrink-0">{skill.metadata.name}</span>
          <span className="min-w-0 flex-1 truncate text-xs text-muted-foreground">
            {skill.metadata.description}
          </span>
        </>
      )}
    />
  )
}
