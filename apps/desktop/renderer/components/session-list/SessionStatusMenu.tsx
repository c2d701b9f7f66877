/*
 * Draws a cmdk list of statuses with a filter field, and below them a row to archive or unarchive.
 * It holds the query and the highlighted row, and reports a choice through callbacks without
 * closing anything. Rows are identified by status id but found by their label, which is why the
 * list brings its own filter.
 */
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { cn } from '@lumet/ui/lib/cn'
import { Command, defaultFilter } from 'cmdk'
import { Archive, ArchiveRestore } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'

export interface SessionStatusMenuProps {
  statuses: StatusConfig[]
  activeStatusId: string
  workspaceId: string | null
  onSelect: (statusId: string) => void
  /**
   * Decides which of the two callbacks below is used. If that one is missing, the archive row is
   * left out.
   */
  isArchived?: boolean
  onArchive?: () => void
  onUnarchive?: () => void
}

/**
 * Shared by the status rows and the archive row. cmdk sets data-selected on the highlighted row,
 * which is not the same as the active status; that one gets its own background.
 */
const ROW =
  'flex cursor-default items-center gap-2 rounded-md px-2 py-1.5 text-sm select-none active:bg-foreground/11 data-[selected=true]:bg-foreground/7'

/** A short list with a filter field, from which a session gets its status. Its host closes it. */
export function SessionStatusMenu(props: SessionStatusMenuProps) {
  const { statuses, activeStatusId, workspaceId, onSelect, isArchived } = props
  const { t } = useTranslation()
  // Kept here because the archive row depends on it: the row disappears as soon as anything is
  // typed.
  const [query, setQuery] = useState('')
  // Starts on the current status, so the keyboard moves on from there and not from the top.
  const [highlighted, setHighlighted] = useState(activeStatusId)
  const onArchive = isArchived ? props.onUnarchive : props.onArchive
  // Needs a capital letter, as JSX takes a lower-case name for an HTML element.
  const ArchiveIcon = isArchived ? ArchiveRestore : Archive
  // cmdk would also match the value, which is the status id. The filter ignores it and scores the
  // keywords alone, so a search finds what the user reads. The archive row has no keywords, and
  // its value must differ from all status ids.
  return (
    <Command
      loop
      label={t('sessionMenu.status')}
      value={highlighted}
      onValueChange={setHighlighted}
      filter={(_id, search, labels) => defaultFilter(labels?.join(' ') ?? '', search)}
      className="w-52"
    >
      <Command.Input
        autoFocus
        value={query}
        onValueChange={setQuery}
        placeholder={t('status.filterStatuses')}
        className="h-9 w-full border-b bg-transparent px-3 text-sm outline-none"
      />
      <Command.List label={t('sessionMenu.status')} className="max-h-60 overflow-y-auto p-1">
        <Command.Empty className="px-2 py-3 text-center text-sm text-muted-foreground">
          {t('status.noStatusFound')}
        </Command.Empty>
        {statuses.map((status) => (
          <Command.Item
            key={status.id}
            value={status.id}
            keywords={[getSessionStatusDisplayLabel(status)]}
            onSelect={() => onSelect(status.id)}
            className={cn(ROW, status.id === activeStatusId && 'bg-foreground/10!')}
          >
            <StatusIcon status={status} workspaceId={workspaceId} />
            <span className="min-w-0 truncate">{getSessionStatusDisplayLabel(status)}</span>
          </Command.Item>
        ))}
        {!query && onArchive && (
          <>
            <Command.Separator className="-mx-1 my-1 h-px bg-border" />
            <Command.Item value="__archive__" onSelect={onArchive} className={ROW}>
              <ArchiveIcon className="size-3.5 text-muted-foreground" />
              {t(isArchived ? 'sessionMenu.unarchive' : 'sessionMenu.archive')}
            </Command.Item>
          </>
        )}
      </Command.List>
    </Command>
  )
}
