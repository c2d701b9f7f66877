/*
 * Supplies the grouped workspaces and the function that stores a new order. A drop is kept locally
 * together with the ids as they stood then, and laid over the list until the atom brings other
 * ids.
 */
import { errorText } from '@lumet/core/error-text'
import { useAtomValue } from 'jotai'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { workspacesAtom } from '@/atoms/window-state'
import { groupWorkspaces, orderAfterDrop, type SortableGroup } from './workspace-groups'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'

/** The workspaces in their groups. A new order shows at once, and goes again when it can't be stored. */
export function useWorkspaceOrder() {
  const { t } = useTranslation()
  const workspaces = useAtomValue(workspacesAtom)
  const stored = workspaces.map(({ id }) => id).join()
  const [dropped, setDropped] = useState<{ stored: string; order: string[] }>()
  // A drop made on "a,b,c" counts only while the list still reads "a,b,c". Once the new order, or
  // an added or removed workspace, arrives, the list itself rules again.
  const order = dropped?.stored === stored ? dropped.order : undefined
  const groups = useMemo(() => groupWorkspaces(workspaces, order), [workspaces, order])

  async function reorder(group: SortableGroup, sorted: Workspace[]): Promise<void> {
    const order = orderAfterDrop(groups, group, sorted)
    // Set before the call is awaited, so the row doesn't jump back meanwhile.
    setDropped({ stored, order })
    const fail = (description?: string) => {
      setDropped(undefined)
      toast.error(t('toast.failedToSaveSetting', { setting: t('sidebar.projects') }), { description })
    }
    try {
      if (!(await window.desktopApi.reorderWorkspaces(order))) fail()
    } catch (error) {
      fail(errorText(error))
    }
  }
  return { groups, reorder }
}
