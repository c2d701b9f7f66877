/*
 * Offers a search button that opens a dialog for finding sessions by title across workspaces. The
 * outer component holds only the open state and what happens on a choice, while SearchPanel holds
 * the query and reads the session lists. The panel gets its results from findSessions and hands
 * the chosen one back through onChoose. The outer part then marks the session as revealed, closes
 * the dialog and opens the session.
 */
import { Dialog, DialogContent, DialogTitle } from '@lumet/ui/controls/Dialog'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue, useSetAtom } from 'jotai'
import { Search } from 'lucide-react'
import { memo, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { revealedSessionAtom } from '@/atoms/project-tree'
import { workspaceSessionMetaCacheAtom } from '@/atoms/sessions'
import { windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { useOpenProject } from '@/components/workspace/use-open-project'
import { getWorkspaceDisplayName } from '@/components/workspace/workspace-name'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'
import { findSessions, MAX_RESULTS, type SessionSearchResult } from './find-sessions'

/** Finds a session by its title, in whichever workspace it is. */
export const SidebarSessionSearch = memo(function SidebarSessionSearch({
  onChosen,
}: {
  onChosen?: () => void
}) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const reveal = useSetAtom(revealedSessionAtom)
  const { openSession } = useOpenProject()
  // A result carries its workspace along, because the session may belong to another one than the
  // window shows now.
  const choose = ({ session, workspace }: SessionSearchResult) => {
    // Set before the opening starts, so the session is already marked when the window moves to it.
    reveal({ workspaceId: workspace.id, sessionId: session.id })
    setOpen(false)
    // Not awaited: the dialog is closed by now and onChosen follows at once, while the session may
    // still be opening.
    void openSession(workspace.id, session.id)
    onChosen?.()
  }
  // The button sets data-state by hand so that it keeps its pressed look while the dialog is open.
  return (
    <>
      <button
        type="button"
        aria-haspopup="dialog"
        data-state={isOpen ? 'open' : 'closed'}
        onClick={() => setOpen(true)}
        className="titlebar-no-drag mb-px flex w-full items-center gap-2.5 rounded-md px-2.5 py-[5px] text-left text-sm transition-colors hover:bg-foreground/5 active:bg-foreground/9 data-[state=open]:bg-foreground/5"
      >
        <Search className="size-3.5 shrink-0 text-foreground/60" />
        {t('sidebar.search')}
      </button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogContent
          aria-describedby={undefined}
          showCloseButton={false}
          className="mt-[12vh] max-w-[440px] gap-0 overflow-hidden p-0"
        >
          <DialogTitle className="sr-only">{t('sidebar.search')}</DialogTitle>
          <SearchPanel onChoose={choose} />
        </DialogContent>
      </Dialog>
    </>
  )
})

/** Only there while it is open: nothing else needs to follow all sessions. */
function SearchPanel({ onChoose }: { onChoose: (result: SessionSearchResult) => void }) {
  const { t, i18n } = useTranslation()
  // Lives in the panel, so it is lost when the panel unmounts and the next search starts empty.
  const [query, setQuery] = useState('')
  const workspaces = useAtomValue(workspacesAtom)
  const lists = useAtomValue(workspaceSessionMetaCacheAtom)
  const activeWorkspaceId = useAtomValue(windowWorkspaceIdAtom)
  const selectedId = useAtomValue(focusedSessionIdAtom)
  // Searches again only when the workspaces, the lists, the query or the language change, not on a
  // mere change of the selected session.
  const { shown, hasMore } = useMemo(
    () => findSessions(workspaces, lists, query),
    // eslint-disable-next-line react-hooks/exhaustive-deps -- a session without a name has one in each language
    [workspaces, lists, query, i18n.resolvedLanguage],
  )
  // A query of blanks only counts as empty for the heading, which then speaks of recent sessions.
  // Otherwise it names the limit if there are more matches than shown, or the exact count: 3
  // matches without more give a count of 3. The heading has the status role so that screen readers
  // announce the change while focus stays in the field. With no results the list explains that
  // only titles are searched.
  return (
    <>
      <label className="flex items-center gap-2.5 border-b px-4">
        <Search className="size-4 shrink-0 text-muted-foreground" />
        <input
          autoFocus
          role="searchbox"
          value={query}
          aria-label={t('sidebar.search')}
          placeholder={t('sidebar.search')}
          onChange={(event) => setQuery(event.target.value)}
          className="h-11 min-w-0 flex-1 bg-transparent outline-none"
        />
      </label>
      <h3 role="status" className="px-4 pt-3 pb-1 text-xs text-muted-foreground">
        {!query.trim()
          ? t('session.recentSessions')
          : hasMore
            ? t('session.moreResults', { limit: MAX_RESULTS })
            : t('session.results', { count: shown.length })}
      </h3>
      <div className="flex max-h-[360px] flex-col overflow-y-auto p-1.5 pt-0">
        {shown.map((result) => {
          const { session, workspace } = result
          // Both ids must match, as a session is identified together with its workspace. The key
          // is built from the same pair, so equal session ids in two workspaces would still give
          // distinct rows.
          const isShown = workspace.id === activeWorkspaceId && session.id === selectedId
          return (
            <button
              key={`${workspace.id}/${session.id}`}
              type="button"
              onClick={() => onChoose(result)}
              className={cn(
                'flex h-9 shrink-0 items-center gap-2.5 rounded-md px-2.5 text-left transition-colors hover:bg-foreground/5 focus-visible:bg-foreground/5 active:bg-foreground/9',
                isShown && 'bg-foreground/8',
              )}
            >
              <span
                className={cn(
                  'size-2 shrink-0 rounded-full border',
                  session.isProcessing ? 'border-accent bg-accent/20' : 'border-border-strong',
                )}
              />
              <span className="min-w-0 flex-1 truncate">{getSessionTitle(session)}</span>
              <span className="max-w-32 shrink-0 truncate text-xs text-muted-foreground">
                {getWorkspaceDisplayName(t, workspace)}
              </span>
            </button>
          )
        })}
        {shown.length === 0 && (
          <div className="px-4 py-6 text-center text-balance text-muted-foreground">
            <p>{t('session.noSessionsFound')}</p>
            <p className="mt-1 text-xs">{t('sidebar.searchTitlesOnly')}</p>
          </div>
        )}
      </div>
    </>
  )
}
