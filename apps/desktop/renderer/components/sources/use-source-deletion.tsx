import { i18n } from '@lumet/shared/i18n/setup'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useStore } from 'jotai'
import { toast } from 'sonner'
import { sourcesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useDeletionQuestion, type Deletion } from '@/components/entity-list/use-deletion-question'
import { sayWhyNot } from '@/operations/say-why-not'

/** With a source go its guide, its rules and its keys. */
export function useSourceDeletion(onDeleted?: () => void): Deletion<LoadedSource> {
  const store = useStore()
  async function handleDeleteSource({ config: { slug, name } }: LoadedSource): Promise<void> {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    if (!workspaceId) return
    try {
      await window.desktopApi.deleteSource(workspaceId, slug)
    } catch (error) {
      return sayWhyNot(error, 'toast.failedToDeleteSource')
    }
    toast.success(i18n.t('toast.deletedSource', { name }))
    // The server's new list takes a moment, and nobody may be led to what is gone.
    if (store.get(windowWorkspaceIdAtom) !== workspaceId) return
    store.set(sourcesAtom, (sources) => sources.filter(({ config }) => config.slug !== slug))
    onDeleted?.()
  }
  return useDeletionQuestion(
    'sourcesList.deleteQuestion',
    ({ config }) => config.name,
    (source) => void handleDeleteSource(source),
  )
}
