/*
 * Loads one source and its permission file, then keeps both current while the component is
 * mounted. Three paths write the same state: the first load, the pushed source lists, and a full
 * reload after a stale reconnect. Pushed values win over the first load, and nothing is written
 * once the effect has been cleaned up.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'

interface Detail {
  source?: LoadedSource
  /** As the file has them. */
  permissions?: unknown
  error?: string
}

/** One source with the rules of its permission file, as they are now. Neither source nor error: it is loading. */
export function useSourceDetail(workspaceId: string, slug: string): Detail {
  const { t } = useTranslation()
  const [detail, setDetail] = useState<Detail>({})
  useEffect(() => {
    const api = window.desktopApi
    // Requests can't be called back, so their late answers check this flag before they touch the
    // state.
    let isShown = true
    const readPermissions = () => api.getSourcePermissionsConfig(workspaceId, slug)
    const load = async (): Promise<Detail> => {
      const source = findSource(await api.getSources(workspaceId), slug)
      return source ? { source, permissions: await readPermissions() } : { error: t('sourceInfo.notFound') }
    }
    setDetail({})
    void load()
      .catch((error: unknown) => ({
        error: (error instanceof Error && error.message) || t('sourceInfo.failedToLoad'),
      }))
      // What was pushed meanwhile is newer.
      .then((loaded) => isShown && setDetail((known) => ({ ...loaded, ...known })))
    const undo = api.onSourcesChanged((id, sources) => {
      // Lists of other workspaces, and lists without this source, leave the state as it is.
      const source = id === workspaceId && findSource(sources, slug)
      if (!source) return
      // The `error` key is set to undefined, not left out: if the first load fails after this
      // push, the merge lets this key overwrite its error.
      setDetail((known) => ({ ...known, source, error: undefined }))
      readPermissions()
        .then((permissions) => isShown && setDetail((known) => ({ ...known, permissions })))
        .catch((error: unknown) =>
          console.error('[SourceInfoPage] Failed to reload permissions config:', error),
        )
    })
    // Here the loaded detail replaces the state whole. If the reload fails or finds no source, the
    // old detail stays in view.
    const stopReconnects = api.onReconnected((isStale) => {
      if (!isStale) return
      load()
        .then((loaded) => isShown && loaded.source && setDetail(loaded))
        .catch((error: unknown) => console.error('[SourceInfoPage] Failed to reload the source:', error))
    })
    return () => {
      isShown = false
      undo()
      stopReconnects()
    }
  }, [workspaceId, slug, t])
  return detail
}

const findSource = (sources: LoadedSource[], slug: string) =>
  sources.find(({ config }) => config.slug === slug)
