/*
 * Shows commands in groups, narrows them by a typed text and reports the one picked. The filtering
 * is done here, over the translated words, while cmdk provides the movement by keyboard, the
 * selection and the notice for an empty list. Highlight and check mark are separate: the first is
 * local state, the second comes from `activeCommands`.
 */
import { cn } from '@lumet/ui/lib/cn'
import { Command } from 'cmdk'
import { Check } from 'lucide-react'
import { Fragment, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isTouchDevice } from '@/lib/platform'
import type { AppCommand, CommandGroup, SlashCommandId } from './default-slash-commands'

export interface SlashCommandMenuProps {
  /** A list without groups. */
  commands?: AppCommand[]
  /**
   * Wins over `commands`, which serves just to build the default single group; given both,
   * `commands` is ignored.
   */
  commandGroups?: CommandGroup[]
  /** They have a check mark. */
  activeCommands?: SlashCommandId[]
  /** Closing is up to the host. */
  onSelect: (id: SlashCommandId) => void
  /**
   * Also decides what an empty list looks like: a notice with the filter, nothing at all without
   * it.
   */
  showFilter?: boolean
  filterPlaceholder?: string
  className?: string
}

/** The app's own commands as a list that a button opens. */
export function SlashCommandMenu({
  commands = [],
  commandGroups = [{ id: 'commands', commands }],
  activeCommands = [],
  onSelect,
  showFilter = false,
  filterPlaceholder,
  className,
}: SlashCommandMenuProps) {
  const { t } = useTranslation()
  const [filter, setFilter] = useState('')
  // The highlighted item, by id. It begins at the first active command, so the keyboard starts
  // from the present choice; later changes of `activeCommands` don't move it.
  const [marked, mark] = useState<string | undefined>(activeCommands[0])
  const wanted = filter.trim().toLowerCase()
  // A command stays if its id, name or description contains the text, whatever the case; blank
  // text keeps them all. Groups left empty are dropped, so that no separator stands before
  // nothing.
  const groups = commandGroups
    .map((group) => ({
      ...group,
      commands: group.commands.filter(({ id, labelKey, descriptionKey }) =>
        [id, t(labelKey), t(descriptionKey)].some((text) => text.toLowerCase().includes(wanted)),
      ),
    }))
    .filter((group) => group.commands.length > 0)
  // With a filter the menu must stay when nothing fits, or the input would vanish while one types
  // and the text couldn't be corrected.
  if (groups.length === 0 && !showFilter) return null
  // `shouldFilter` is off because cmdk would match the typed text against the item values, which
  // are ids, and hide commands found by their name or description.
  return (
    <Command
      loop
      shouldFilter={false}
      label={t('commands.title')}
      value={marked}
      onValueChange={mark}
      className={cn('popover-styled overflow-hidden text-sm', className)}
    >
      {showFilter && (
        <Command.Input
          // On touch screens that would raise the keyboard.
          autoFocus={!isTouchDevice()}
          value={filter}
          onValueChange={setFilter}
          placeholder={filterPlaceholder ?? t('commands.searchCommands')}
          className="h-9 w-full border-b bg-transparent px-3 outline-none"
        />
      )}
      <Command.List className="max-h-72 overflow-y-auto p-1">
        <Command.Empty className="px-2 py-3 text-center text-muted-foreground">
          {t('commands.noneFound')}
        </Command.Empty>
        {groups.map((group, i) => (
          <Fragment key={group.id}>
            {i > 0 && <Command.Separator className="-mx-1 my-1 h-px bg-border" />}
            {group.commands.map(({ id, icon: Icon, labelKey }) => (
              <Command.Item
                key={id}
                value={id}
                data-tutorial={`permission-mode-${id}`}
                onSelect={() => onSelect(id)}
                className="flex cursor-default items-center gap-2 rounded-md px-2 py-1.5 select-none data-[selected=true]:bg-foreground/7"
              >
                <Icon className="size-4 shrink-0 text-muted-foreground" />
                <span className="min-w-0 flex-1 truncate">{t(labelKey)}</span>
                {activeCommands.includes(id) && <Check className="size-4 shrink-0" />}
              </Command.Item>
            ))}
          </Fragment>
        ))}
      </Command.List>
    </Command>
  )
}
