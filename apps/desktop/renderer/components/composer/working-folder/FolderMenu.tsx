/*
 * Draws the folders to choose from: the current one ticked on top, the recent ones below it by
 * name, and buttons to look for another or to reset. The history is read into state once, and
 * after that only removals change it. Choices go to the owner through the callbacks, and nothing
 * here closes the menu, so that is the owner's part too. With neither a current nor a recent
 * folder the list is hidden and only the buttons remain.
 */
import { compareNames } from '@lumet/shared/i18n/compare-names'
import { Command } from 'cmdk'
import { Check, Folder, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { nameWith } from '@lumet/ui/lib/name-with'
import { getPathBasename } from '@/lib/composer/folder-paths'
import { getRecentWorkingDirs, removeRecentWorkingDir } from '@/lib/composer/working-directory-history'
import { useFolderText } from './use-folder-text'

/** A longer list can be filtered. */
const SHORT_LIST = 5

interface FolderMenuProps {
  workspaceId: string | undefined
  current: string | undefined
  /**
   * Comes from the recent folders only, since the row of the current one is disabled.
   */
  onChoose: (path: string) => void
  /** Lets the user look for another folder. */
  onPick: () => void
  /**
   * Without it the reset button is not drawn.
   */
  onReset?: () => void
}

/**
 * cmdk sets data-selected on the row that the keys or the pointer are at, so this tint does not
 * mark the chosen folder.
 */
const ROW =
  'flex items-center gap-2 rounded-md px-2 py-1.5 text-sm select-none data-[selected=true]:bg-foreground/7'
const BUTTON = 'flex w-full rounded-md px-2 py-1.5 text-left text-sm hover:bg-foreground/6'

export function FolderMenu({ workspaceId, current, onChoose, onPick, onReset }: FolderMenuProps) {
  const { t } = useTranslation()
  // The initialiser runs on mount only: a workspaceId that changes later does not read the history
  // again.
  const [stored, setStored] = useState(() => getRecentWorkingDirs(workspaceId))
  const describe = useFolderText()
  // The current folder has a row of its own and would otherwise appear twice. filter also makes a
  // new array, so that sort, which works in place, leaves the state untouched.
  const recent = stored
    .filter((path) => path !== current)
    .sort((a, b) => compareNames(getPathBasename(a), getPathBasename(b)))
  // Counts without the current folder: five recent ones get no field, six do, and removing one of
  // the six takes the field away again.
  const hasFilter = recent.length > SHORT_LIST
  // Where the basename is empty, a general word stands in, so that the row still has a name.
  const nameAndPath = (path: string) => (
    <>
      <Folder className="size-4 shrink-0 text-muted-foreground" />
      <span className="shrink-0">{getPathBasename(path) || t('chat.folder')}</span>
      <span className="min-w-0 flex-1 truncate text-xs text-muted-foreground">{describe(path)}</span>
    </>
  )
  return (
    <>
      <Command
        label={t('chat.workingDirectory')}
        loop
        shouldFilter={hasFilter}
        // Without a field, the list itself takes the keys.
        tabIndex={hasFilter || recent.length === 0 ? -1 : 0}
        className="border-b outline-none has-[[cmdk-list-sizer]:empty]:hidden"
      >
        {hasFilter && (
          <Command.Input
            autoFocus
            placeholder={t('chat.filterFolders')}
            className="h-9 w-full border-b bg-transparent px-3 text-sm outline-none"
          />
        )}
        <Command.List label={t('chat.workingDirectory')} className="max-h-[200px] overflow-y-auto p-1">
          {hasFilter && (
            <Command.Empty className="px-2 py-3 text-center text-sm text-muted-foreground">
              {t('chat.noFoldersFound')}
            </Command.Empty>
          )}
          {current && (
            <Command.Item value={`current-${current}`} disabled className={`${ROW} bg-foreground/4`}>
              {nameAndPath(current)}
              <Check className="size-4 shrink-0" />
            </Command.Item>
          )}
          {current && recent.length > 0 && <Command.Separator className="-mx-1 my-1 h-px bg-border" />}
          {recent.map((path) => (
            <Command.Item
              key={path}
              value={`${getPathBasename(path)} ${path}`}
              onSelect={() => onChoose(path)}
              className={`group ${ROW}`}
            >
              {nameAndPath(path)}
              <button
                type="button"
                aria-label={nameWith(t('common.remove'), path)}
                onClick={(event) => {
                  // The button lies inside the item, whose own click handler would otherwise
                  // choose the very folder that is being removed.
                  event.stopPropagation()
                  // What the call returns becomes the new list, so the row goes without the
                  // history being read again.
                  setStored(removeRecentWorkingDir(path, workspaceId))
                }}
                className="invisible shrink-0 rounded-sm p-0.5 text-muted-foreground group-hover:visible hover:bg-foreground/8 hover:text-foreground"
              >
                <X className="size-3.5" />
              </button>
            </Command.Item>
          ))}
        </Command.List>
      </Command>
      <div className="p-1">
        <button type="button" onClick={onPick} className={BUTTON}>
          {t('chat.chooseFolder')}
        </button>
        {onReset && (
          <button type="button" onClick={onReset} className={BUTTON}>
            {t('common.reset')}
          </button>
        )}
      </div>
    </>
  )
}
