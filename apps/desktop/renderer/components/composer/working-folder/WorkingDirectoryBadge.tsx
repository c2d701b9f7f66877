/*
 * Shows on a badge which folder the chat works in and lets the user change it. The session's
 * fields give the folder, and useGitBranch its branch. A choice from the menu or from the
 * directory picker ends in choose, which writes the history and then the session's setting. The
 * only state held here is whether the popover is open, so the badge changes when the session's
 * field does.
 */
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { useAtomValue } from 'jotai'
import { GitBranch, House } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom, workspaceFolderAtom } from '@/atoms/window-state'
import { useDirectoryPicker } from '@/components/workspace/use-directory-picker'
import { useChat } from '@/contexts/chat-context'
import { useSessionField, useSessionValue } from '@/hooks/use-session-field'
import { getPathBasename } from '@/lib/composer/folder-paths'
import { addRecentWorkingDir } from '@/lib/composer/working-directory-history'
import { FreeFormInputContextBadge } from '../toolbar/ContextBadge'
import { hasNoMessages } from '../toolbar/has-no-messages'
import { FolderMenu } from './FolderMenu'
import { useFolderText } from './use-folder-text'
import { useGitBranch } from './use-git-branch'

/** The folder in which the chat's agent works, with its branch, and others to choose from. */
export function WorkingDirectoryBadge() {
  const { t } = useTranslation()
  const { sessionId, isCompact, isDisabled, changeSettings } = useChat()
  // The same id goes to addRecentWorkingDir and to FolderMenu, so that a chosen folder lands in
  // the list that the menu reads.
  const workspaceId = useAtomValue(windowWorkspaceAtom)?.id
  const workspaceFolder = useAtomValue(workspaceFolderAtom)
  const workingDirectory = useSessionField(sessionId, 'workingDirectory')
  const sessionFolder = useSessionField(sessionId, 'sessionFolderPath')
  const isEmpty = useSessionValue(sessionId, hasNoMessages)
  const [isOpen, setOpen] = useState(false)
  // An agent that works in the session's own folder or the workspace's was given none.
  const isOwn = workingDirectory === sessionFolder || workingDirectory === workspaceFolder
  // From here on undefined means that no folder was chosen: the label is a general one, no branch
  // is read and there is no reset. With a session folder of /s/1, a working directory of /s/1
  // gives undefined, while /code/app stays, unless it is the workspace's.
  const folder = isOwn ? undefined : workingDirectory
  // isProcessing is not a condition for reading. Its change runs the hook's effect again, so the
  // branch is read anew when work starts and when it ends.
  const branch = useGitBranch(folder, useSessionField(sessionId, 'isProcessing'))
  const describe = useFolderText()

  const choose = (path: string) => {
    addRecentWorkingDir(path, workspaceId)
    changeSettings({ workingDirectory: path })
    setOpen(false)
  }
  // The picker is given workingDirectory rather than folder, so it has a path to start from even
  // when the session's own folder is in use. Its browser element is drawn outside the popover,
  // which is closed by the time it is needed.
  const { pick, browser } = useDirectoryPicker(choose, { ofWorkspace: true, initialPath: workingDirectory })

  const label = folder ? getPathBasename(folder) || t('chat.folder') : t('chat.workInFolder')
  // Without a branch this is falsy, and filter(Boolean) then keeps a stray comma out of the spoken
  // label.
  const onBranch = branch && t('chat.onBranch', { branch })
  return (
    <>
      <Popover open={isOpen} onOpenChange={setOpen}>
        <PopoverTrigger asChild>
          <FreeFormInputContextBadge
            icon={<House />}
            label={label}
            ariaLabel={[label, onBranch].filter(Boolean).join(', ')}
            isExpanded={isEmpty && !isCompact}
            hasSelection={folder !== undefined}
            showChevron
            isOpen={isOpen}
            disabled={isDisabled}
            // A folder and its branch may have long names, beside which all others would lose their ends.
            className="shrink-[9999]"
            trailingContent={
              branch && (
                <span className="flex min-w-0 items-center gap-1 text-xs text-muted-foreground">
                  <GitBranch className="size-3!" />
                  <span className="max-w-[120px] truncate">{branch}</span>
                </span>
              )
            }
            tooltip={
              folder ? (
                <>
                  <p>{t('chat.workingDirectory')}</p>
                  <p>{describe(folder)}</p>
                  {onBranch && <p>{onBranch}</p>}
                </>
              ) : (
                t('chat.chooseWorkingDirectory')
              )
            }
          />
        </PopoverTrigger>
        <PopoverContent
          side="top"
          align="start"
          sideOffset={8}
          className="flex max-w-[400px] min-w-[200px] flex-col p-0"
        >
          <FolderMenu
            workspaceId={workspaceId}
            current={folder}
            onChoose={choose}
            onPick={() => {
              // Closed first, so that the menu does not lie open beside the picker.
              setOpen(false)
              void pick()
            }}
            onReset={
              folder && sessionFolder
                ? () => {
                    // A reset names the session's folder instead of clearing the field. The two
                    // paths are then equal, folder becomes undefined and the reset button goes.
                    changeSettings({ workingDirectory: sessionFolder })
                    setOpen(false)
                  }
                : undefined
            }
          />
        </PopoverContent>
      </Popover>
      {browser}
    </>
  )
}
