/*
 * Shows the files of one session as a scrolling tree, or a line of text when there are none. The
 * list from useSessionFiles goes both to the rows and to useExpandedFolders, whose result is
 * joined with the opening actions of the shell and the platform into the one FileTree that the
 * rows use.
 */
import { cn } from '@lumet/ui/lib/cn'
import { usePlatform } from '@lumet/ui/lib/platform-actions'
import { useTranslation } from 'react-i18next'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getFileManagerName } from '@/lib/file-manager-name'
import { revealPath } from '@/operations/reveal-path'
import { FileTreeItems, type FileTree } from './FileTreeItems'
import { useExpandedFolders } from './use-expanded-folders'
import { useSessionFiles } from './use-session-files'

export interface SessionFilesSectionProps {
  sessionId: string
  /** With it, the whole folder can be shown in the system's file manager. */
  sessionFolderPath?: string
  hideHeader?: boolean
  className?: string
}

/** What the user attached in a session, and what its agent wrote there. */
export function SessionFilesSection(props: SessionFilesSectionProps) {
  // The key mounts everything anew for another session. useExpandedFolders reads the storage only
  // on mounting, so without the key the next session would get the open folders of the last one,
  // and save them as its own at the next toggle.
  return <SessionFiles key={props.sessionId} {...props} />
}

function SessionFiles({ sessionId, sessionFolderPath, hideHeader, className }: SessionFilesSectionProps) {
  const { t } = useTranslation()
  const { onOpenFile } = useAppShellContext()
  const { onOpenFileExternal } = usePlatform()
  // isLoading only picks the text for an empty list; files that are there are shown in any case.
  const { files, isLoading } = useSessionFiles(sessionId)
  // Made at each render, so that toggle works on the folders open at that time.
  const tree: FileTree = {
    ...useExpandedFolders(sessionId, files),
    openFile: onOpenFile,
    // Not every platform has this action; without it a double click opens nothing.
    openFolder: (path) => onOpenFileExternal?.(path),
    reveal: (path) => void revealPath(path),
  }
  return (
    <section aria-label={t('chat.sessionFiles')} className={cn('flex min-h-0 flex-col', className)}>
      {!hideHeader && (
        <header className="flex shrink-0 items-center justify-between gap-2 px-2 pb-1 text-xs">
          <h2 className="font-medium text-muted-foreground">{t('chat.sessionFiles')}</h2>
          {sessionFolderPath && (
            <button
              type="button"
              onClick={() => void revealPath(sessionFolderPath)}
              className="rounded-sm text-muted-foreground hover:text-foreground"
            >
              {t('chat.viewInFileManager', { fileManager: getFileManagerName() })}
            </button>
          )}
        </header>
      )}
      <div className="min-h-0 flex-1 overflow-x-hidden overflow-y-auto">
        {files.length > 0 ? (
          <ul>
            <FileTreeItems files={files} tree={tree} />
          </ul>
        ) : (
          <p className="px-2 py-1 text-xs text-muted-foreground">
            {t(isLoading ? 'chat.sessionFilesLoading' : 'chat.sessionFilesEmpty')}
          </p>
        )}
      </div>
    </section>
  )
}
