/*
 * Draws the "@" menu of the composer from the state handed in as `menu`, and keeps none of its
 * own. The items come already filtered and sorted and are passed on as a single section;
 * `MentionRow` draws each one. A pick reaches the caller only if the item still fits what is typed
 * by then.
 */
import { File, FileCode, FileImage, Folder } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { FadingText } from '@/components/ui/FadingText'
import { InlineMenu } from '../inline-menu/InlineMenu'
import { getFileIconType } from './file-icon-type'
import type { MentionItem } from './mention-items'
import type { InlineMentionState } from './use-inline-mention'

/**
 * Both the least and the greatest width, so the menu keeps its size whatever the labels are.
 */
const WIDTH = 280

export interface InlineMentionMenuProps {
  menu: InlineMentionState
  onPick: (item: MentionItem) => void
}

export function InlineMentionMenu({ menu, onPick }: InlineMentionMenuProps) {
  const { t } = useTranslation()
  const { isOpen, items, filter, point, isSearching, close, fitsTypedText } = menu
  if (!isOpen) return null
  // `filter` is what the shown items were chosen by, so as a key it mounts the menu anew with each
  // new list. During a file search that list can lag behind the typed text, and a pick that no
  // longer fits does nothing.
  return (
    <InlineMenu
      key={filter}
      label={t('chat.mentionFilesSkillsSources')}
      header={t('chat.mentionFilesSkillsSources')}
      emptyText={filter && t('chat.noResults')}
      point={point}
      minWidth={WIDTH}
      maxWidth={WIDTH}
      isSearching={isSearching}
      sections={[{ id: 'results', items }]}
      onPick={(item) => fitsTypedText(item) && onPick(item)}
      close={close}
      renderItem={(item) => <MentionRow item={item} />}
    />
  )
}

function MentionRow({ item }: { item: MentionItem }) {
  const { t } = useTranslation()
  if (item.type === 'skill' || item.type === 'source') {
    return (
      <>
        {item.type === 'skill' ? (
          <SkillAvatar skill={item.skill} size="sm" />
        ) : (
          <SourceAvatar source={item.source} size="sm" />
        )}
        <span className="min-w-0 flex-1 truncate">{item.label}</span>
        <span className="shrink-0 rounded-sm bg-foreground/6 px-1.5 py-0.5 text-xs text-muted-foreground">
          {t(item.type === 'skill' ? 'common.skill' : 'common.source')}
        </span>
      </>
    )
  }
  // Only files and folders get here. "src/app/main.ts" shows "src/app/"; without a slash, -1 + 1
  // cuts at 0 and nothing is shown.
  const { relativePath } = item.file
  return (
    <>
      <FileMenuIcon item={item} />
      <span className="max-w-[70%] shrink-0 truncate">{item.label}</span>
      <FadingText className="text-xs text-muted-foreground" fadeWidth={20}>
        {relativePath.slice(0, relativePath.lastIndexOf('/') + 1)}
      </FadingText>
    </>
  )
}

const FILE_ICONS = { code: FileCode, image: FileImage, generic: File }

function FileMenuIcon({ item }: { item: MentionItem }) {
  // The type decides first: a folder named "docs.md" keeps the folder icon.
  const Icon = item.type === 'folder' ? Folder : FILE_ICONS[getFileIconType(item.label)]
  return <Icon className="size-4 shrink-0 text-muted-foreground" />
}
