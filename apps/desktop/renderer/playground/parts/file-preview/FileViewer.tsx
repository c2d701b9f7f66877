/*
 * Reads a file through `window.desktopApi` and shows its text, or a placeholder while there is no
 * path. `FileViewer` chooses between the two; `OpenFile` starts reading when it is mounted and
 * goes from loading to either the text or an error. One instance of `OpenFile` serves one path
 * only, which the key sees to.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { formatFilePath } from '@lumet/ui/lib/file-kinds'
import { FileText } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'

/** The plain text of one file. */
export function FileViewer({ path }: { path: string | null }) {
  const { t } = useTranslation()
  // The key mounts it anew when the path changes, so the text or error of the former file can't
  // appear under the new name.
  if (path) return <OpenFile key={path} path={path} />
  return (
    <div className="grid h-full place-content-center justify-items-center gap-1 text-center">
      <FileText className="mb-2 size-10 text-faint-foreground" strokeWidth={1.25} />
      <p className="text-sm font-medium">{t('fileViewer.noFileSelected')}</p>
      <p className="text-xs text-muted-foreground">{t('fileViewer.clickToView')}</p>
    </div>
  )
}

/** It must be mounted anew for another file. */
function OpenFile({ path }: { path: string }) {
  const { t } = useTranslation()
  // Undefined while loading; afterwards one of the two fields is set. An empty file has the text
  // '', so the drawing code asks for `error`, not for `text`.
  const [read, setRead] = useState<{ text?: string; error?: string }>()
  useEffect(() => {
    let isShown = true
    const show = (result: { text?: string; error?: string }) => isShown && setRead(result)
    window.desktopApi.readFile(path).then(
      (text) => show({ text }),
      (error: Error) => show({ error: error.message || 'Failed to load file' }),
    )
    // A read can't be called off, so an answer that comes after unmounting is dropped instead.
    return () => {
      isShown = false
    }
  }, [path])
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex shrink-0 items-center gap-2 border-b px-3 py-2 text-xs">
        <FileText className="size-3.5 shrink-0 text-muted-foreground" />
        <span title={path} className="truncate font-mono select-all">
          {formatFilePath(path)}
        </span>
      </header>
      <div className="min-h-0 flex-1 overflow-auto p-3 text-xs">
        {!read ? (
          <p className="flex items-center gap-2 text-muted-foreground">
            <Spinner className="size-3.5" />
            {t('fileViewer.loadingContent')}
          </p>
        ) : read.error !== undefined ? (
          <div role="alert">
            <p className="font-medium text-destructive-text">{t('fileViewer.errorLoading')}</p>
            <p className="mt-1 text-muted-foreground">{read.error}</p>
          </div>
        ) : (
          <pre className="m-0 font-mono wrap-anywhere whitespace-pre-wrap">{read.text}</pre>
        )}
      </div>
    </div>
  )
}
