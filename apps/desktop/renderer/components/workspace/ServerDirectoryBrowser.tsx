/*
 * A modal chooser for a server folder, with two bodies: one lists folders and lets the user walk
 * through them, the other is a plain field for a full path. Both check what was typed against the
 * server's platform and report through onSelect. Neither closes the dialog, so the parent has to
 * take it away. While browsing, the listed folder, the typed draft and the marked entry are kept
 * apart, and the select button settles which of them counts.
 */
import { readTypedPath } from '@lumet/core/typed-path'
import { Button } from '@lumet/ui/controls/Button'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@lumet/ui/controls/Dialog'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useLoaded } from '@lumet/ui/lib/use-loaded'
import { ChevronRight, Folder, FolderSymlink } from 'lucide-react'
import { Fragment, useEffect, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useServerFolders } from './use-server-folders'
import { isWrongPlatformPath } from './wrong-platform-path'

export interface ServerDirectoryBrowserProps {
  /** A server that can't list its folders is told the path. */
  mode: 'browse' | 'manual'
  /**
   * Only the browsing body reads this; the path form starts with an empty field.
   */
  initialPath?: string
  onSelect: (path: string) => void
  onCancel: () => void
}

/** Chooses a folder on the machine of the workspace's server. Shown for as long as it is there. */
export function ServerDirectoryBrowser({ mode, ...props }: ServerDirectoryBrowserProps) {
  const { t } = useTranslation()
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && props.onCancel()}>
      <DialogContent aria-describedby={undefined} className="max-w-lg">
        <DialogHeader>
          <DialogTitle>{t('settings.server.selectDirectory')}</DialogTitle>
        </DialogHeader>
        {mode === 'browse' ? <FolderBrowser {...props} /> : <PathForm {...props} />}
      </DialogContent>
    </Dialog>
  )
}

type BodyProps = Omit<ServerDirectoryBrowserProps, 'mode'>

/**
 * Shows one folder at a time. A click marks an entry, a double click opens it, and a breadcrumb or
 * a typed path leads elsewhere. All moves go through goTo, which brings the new listing.
 */
function FolderBrowser({ initialPath, onSelect, onCancel }: BodyProps) {
  const { t } = useTranslation()
  const { listing, isLoading, error, setError, goTo } = useServerFolders(initialPath)
  const currentPath = listing?.currentPath
  // What is typed stays, whatever is listed meanwhile, until it was gone to.
  const [draft, setDraft] = useState<string>()
  // The field shows the draft if there is one, else the listed folder. A field that the user has
  // emptied stays empty, since ?? passes over only null and undefined, not ''.
  const path = draft ?? currentPath ?? ''
  const [selected, setSelected] = useState<string>()
  // A mark belongs to the listing in which it was made. If it outlived a move, select() could
  // report a folder that is no longer in view.
  useEffect(() => setSelected(undefined), [currentPath])

  // A click is a newer wish than the text, so the draft is dropped and the field follows the
  // listing again.
  const goToClicked = (folder: string) => {
    setDraft(undefined)
    void goTo(folder)
  }
  const typed = readTypedPath(path)
  // Resolves to the listing that was reached, or to undefined if the path was empty, was of the
  // wrong platform or could not be reached. select() depends on this to know whether it has
  // something to report.
  const goToTyped = async () => {
    if (!typed) return undefined
    // The listed folder serves as the example of the server's kind of path. A mismatch is shown as
    // an error and no request is made.
    if (isWrongPlatformPath(typed, currentPath)) {
      setError(t('serverBrowser.wrongPlatform'))
      return undefined
    }
    const reached = await goTo(typed)
    // The user may type on while the request runs, and `draft` still holds the text from the start
    // of this call. So if "/srv/a" was sent and the field now says "/srv/ab", the newer text
    // stays; only an unchanged draft is cleared. After a failed visit it stays too, ready to be
    // corrected.
    if (reached) setDraft((now) => (now === draft ? undefined : now))
    return reached
  }
  // While the field matches the listed folder, a marked entry wins over the folder itself: in
  // "/srv" with "/srv/app" marked, "/srv/app" is reported. If something else was typed, the mark
  // is ignored and the path has to be reached first. What is reported then is the currentPath of
  // the new listing, not the text as typed.
  const select = async () => {
    // A path that was typed and not gone to yet is what the user wants.
    if (typed === currentPath) onSelect(selected ?? currentPath)
    else {
      const reached = await goToTyped()
      if (reached) onSelect(reached.currentPath)
    }
  }

  return (
    <>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          // The dialog may have been opened from a form.
          event.stopPropagation()
          void goToTyped()
        }}
      >
        <Input
          value={path}
          aria-label={t('common.enterPath')}
          placeholder={t('common.enterPath')}
          onChange={(event) => setDraft(event.target.value)}
          className="font-mono text-xs"
        />
        <Button variant="outline">{t('serverBrowser.go')}</Button>
      </form>
      {listing && (
        <nav className="flex flex-wrap items-center gap-0.5 text-xs text-muted-foreground">
          {listing.breadcrumbs.map(({ name, path }, i) => (
            <Fragment key={path}>
              {i > 0 && <ChevronRight className="size-3" />}
              <button
                type="button"
                className="rounded-sm px-1 hover:text-foreground"
                onClick={() => goToClicked(path)}
              >
                {name}
              </button>
            </Fragment>
          ))}
        </nav>
      )}
      <div className="h-[300px] overflow-y-auto rounded-lg border p-1">
        {isLoading && <Note>{<Spinner className="text-lg" />}</Note>}
        {!isLoading && error && <Note isError>{error}</Note>}
        {!isLoading && !error && listing && (
          <>
            {listing.truncated && (
              <p className="px-2 py-1.5 text-xs text-muted-foreground">
                {t('serverBrowser.truncated', { shown: listing.entries.length, total: listing.totalEntries })}
              </p>
            )}
            {listing.entries.length === 0 && <Note>{t('serverBrowser.empty')}</Note>}
            {listing.entries.map(({ name, path, isSymlink }) => {
              const Icon = isSymlink ? FolderSymlink : Folder
              return (
                <button
                  key={path}
                  type="button"
                  aria-pressed={path === selected}
                  onClick={() => setSelected(path === selected ? undefined : path)}
                  onDoubleClick={() => goToClicked(path)}
                  className="flex w-full items-center gap-2 rounded-md px-2 py-1.5 text-left hover:bg-foreground/5 aria-pressed:bg-foreground/9"
                >
                  <Icon className="size-4 shrink-0 text-muted-foreground" />
                  <span className="truncate">{name}</span>
                  {isSymlink && <span className="text-xs text-faint-foreground">symlink</span>}
                </button>
              )
            })}
          </>
        )}
      </div>
      <Actions canSelect={!isLoading && typed !== ''} onSelect={() => void select()} onCancel={onCancel} />
    </>
  )
}

/**
 * Stands outside the component, so it is the same function on each render of PathForm.
 */
const loadHome = () => window.desktopApi.getServerHomeDir()

function PathForm({ onSelect, onCancel }: BodyProps) {
  const { t } = useTranslation()
  // The home directory is only the example for the platform check on submit; it is not put into
  // the field.
  const { value: home } = useLoaded('home', loadHome)
  const [path, setPath] = useState('')
  // Set on submit and cleared with the next change of the text, so the warning never stands beside
  // a path that was not checked.
  const [isWrong, setWrong] = useState(false)
  const typed = path.trim()
  return (
    <form
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        // React passes events up the component tree, even out of a portal, so a form around the
        // dialog would otherwise get this submit as well.
        event.stopPropagation()
        // The platform check comes first, and only a path that passes it and isn't empty is
        // reported. Unlike the browsing body, this one can't visit the path, so the trimmed text
        // goes out as it is.
        if (isWrongPlatformPath(typed, home)) setWrong(true)
        else if (typed) onSelect(typed)
      }}
    >
      <label className="flex flex-col gap-1.5">
        {t('serverBrowser.enterFullPath')}
        <Input
          autoFocus
          value={path}
          placeholder="/Users/username/projects/my-project"
          aria-invalid={isWrong}
          onChange={(event) => {
            setPath(event.target.value)
            setWrong(false)
          }}
          className="font-mono text-xs"
        />
      </label>
      {isWrong && (
        <p role="alert" className="text-xs text-destructive-text">
          {t('serverBrowser.wrongPlatform')}
        </p>
      )}
      <Actions canSelect={typed !== ''} onCancel={onCancel} />
    </form>
  )
}

/**
 * Fills the height of the list box with one centred message. An error gets the alert role, so
 * screen readers announce it when it appears.
 */
function Note({ isError, children }: { isError?: boolean; children: ReactNode }) {
  return (
    <div
      role={isError ? 'alert' : undefined}
      className={`grid h-full place-items-center px-6 text-center wrap-anywhere ${isError ? 'text-destructive-text' : 'text-muted-foreground'}`}
    >
      {children}
    </div>
  )
}

/** Without a handler of its own, the choice submits the form around it. */
function Actions({
  canSelect,
  onSelect,
  onCancel,
}: {
  canSelect: boolean
  /**
   * The browsing body passes this because its buttons stand outside the form for the typed path.
   * PathForm leaves it out, so that its button and the Enter key share one submit handler and its
   * checks.
   */
  onSelect?: () => void
  onCancel: () => void
}) {
  const { t } = useTranslation()
  return (
    <DialogFooter>
      <Button type="button" variant="secondary" onClick={onCancel}>
        {t('common.cancel')}
      </Button>
      <Button type={onSelect ? 'button' : 'submit'} disabled={!canSelect} onClick={onSelect}>
        {t('common.select')}
      </Button>
    </DialogFooter>
  )
}
