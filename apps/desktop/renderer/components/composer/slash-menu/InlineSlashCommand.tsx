/*
 * Draws the open "/" menu from the state of its hook and hands the picked item to the owner.
 * Sections get their translated titles here; rows show either a loaded skill with its avatar and
 * name, or an icon with the item's label and description.
 */
import { cn } from '@lumet/ui/lib/cn'
import { Folder, SquareTerminal, Zap, type LucideIcon } from 'lucide-react'
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { skillsAtom } from '@/atoms/page-cells'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { InlineMenu } from '../inline-menu/InlineMenu'
import { findFirstPick, type SlashItem } from './slash-items'
import type { InlineSlashCommandState } from './use-inline-slash-command'

export interface InlineSlashCommandProps {
  menu: InlineSlashCommandState
  onPick: (item: SlashItem) => void
}

export function InlineSlashCommand({ menu, onPick }: InlineSlashCommandProps) {
  const { t } = useTranslation()
  const { isOpen, sections, filter, point, close } = menu
  if (!isOpen) return null
  // The filter is the key, so each change of it mounts a new menu that starts at its own first
  // pick. That index counts through all sections joined together: for "context" with the rows
  // /compress and /context it is 1.
  return (
    <InlineMenu
      key={filter}
      label={t('commands.title')}
      point={point}
      sections={sections.map(({ id, labelKey, items }) => ({ id, title: t(labelKey), items }))}
      firstIndex={findFirstPick(
        sections.flatMap(({ items }) => items),
        filter,
      )}
      footer={t('commands.skillsHint')}
      onPick={onPick}
      close={close}
      renderItem={(item) => <SlashRow item={item} />}
    />
  )
}

/**
 * Looked up by a command's source, or by "folder". A new source needs an entry here, or its row
 * has no component to render.
 */
const ICONS: Record<string, LucideIcon> = { orvan: SquareTerminal, 'orvan-skill': Zap, folder: Folder }

function SlashRow({ item }: { item: SlashItem }) {
  const skills = useAtomValue(skillsAtom)
  const isOfSkill = item.type === 'command' && item.source === 'orvan-skill'
  // Matched by the label, so "/commit" finds the skill whose slug is "commit". A skill that isn't
  // loaded falls through to the plain row below.
  const skill = isOfSkill ? skills.find(({ slug }) => item.label === `/${slug}`) : undefined
  if (skill) {
    return (
      <>
        <SkillAvatar skill={skill} size="sm" />
        <span className="shrink-0 truncate">{skill.metadata.name}</span>
        <span className="min-w-0 flex-1 truncate text-right text-xs text-muted-foreground">{item.label}</span>
      </>
    )
  }
  const Icon = ICONS[item.type === 'folder' ? 'folder' : item.source]!
  return (
    <>
      <Icon className="size-4 shrink-0 text-muted-foreground" />
      <span className="shrink-0 truncate">{item.label}</span>
      <span
        className={cn(
          'min-w-0 flex-1 truncate text-xs text-muted-foreground',
          item.type === 'command' && 'text-right',
        )}
      >
        {item.description}
      </span>
    </>
  )
}
