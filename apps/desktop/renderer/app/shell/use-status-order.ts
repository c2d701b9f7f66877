import { useAtom, useAtomValue } from 'jotai'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { orSayWhyNot } from '@/operations/say-why-not'

/** The workspace's statuses. A new order shows at once; the old one comes back when it can't be stored. */
export function useStatusOrder() {
  const [statuses, setStatuses] = useAtom(sessionStatusesAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const reorder = async (ids: string[]) => {
    if (!workspaceId) return
    const sorted = ids.flatMap((id) => statuses.find((status) => status.id === id) ?? [])
    setStatuses(sorted)
    const store = window.desktopApi.reorderStatuses(workspaceId, ids).catch((error: unknown) => {
      setStatuses((now) => (now === sorted ? statuses : now))
      throw error
    })
    await orSayWhyNot(store, 'toast.settingNotSaved')
  }
  return { statuses, reorder }
}
