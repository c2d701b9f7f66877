/*
 * Builds the part of the sidebar's session entry that changes: one item for each status, then a
 * separator, the flagged and the archived sessions. The shown list's filter decides which item is
 * highlighted, and the entry itself takes the highlight when no visible item can. Clicks go
 * through the caller's `go`, popovers and menus through the caller's `editing`, and a drag ends in
 * the reorder function of the status hook.
 */
import { useAtomValue } from 'jotai'
import { Archive, Flag } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import type { ViewRoute } from '@/navigation/compound-route'
import { shownListAtom } from '@/navigation/current-view'
import { routes } from '@/navigation/routes'
import type { LinkItem } from './sidebar-items'
import type { EntryEditing } from './use-edit-popover'
import { useStatusOrder } from './use-status-order'

/** What the entry of all sessions has beside its name: a section with their statuses, which can be moved. */
export function useSessionItems(
  entryId: string,
  isOpen: boolean,
  editing: EntryEditing,
  go: (route: ViewRoute) => void,
): Partial<LinkItem> {
  const { t } = useTranslation()
  const { onMarkAllSessionsRead } = useAppShellContext()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const state = useAtomValue(shownListAtom)
  const { statuses, reorder } = useStatusOrder()
  const filter = state.navigator === 'sessions' ? state.filter : undefined
  const { view } = routes

  // The item's id also names the popover's anchor: the menu opens it with `openFrom(id)`, and
  // `drawFor(id)` draws it only at the item with that same id. Archived takes the same shape but
  // drops the menu.
  const place = (
    id: string,
    type: 'status' | 'flagged',
    isShown: boolean,
    rest: Pick<LinkItem, 'title' | 'icon'> & { route: ViewRoute },
  ): LinkItem => ({
    id,
    title: rest.title,
    icon: rest.icon,
    variant: isShown ? 'default' : 'ghost',
    compact: true,
    onClick: () => go(rest.route),
    popover: editing.drawFor(id),
    contextMenu: { type, onConfigureStatuses: editing.openFrom(id, 'edit-statuses') },
  })
  const isStateShown = (id: string) => filter?.kind === 'state' && filter.stateId === id
  const items = [
    ...statuses.map((status) =>
      place(`nav:state:${status.id}`, 'status', isStateShown(status.id), {
        title: getSessionStatusDisplayLabel(status),
        icon: <StatusIcon status={status} workspaceId={workspaceId} />,
        route: view.state(status.id),
      }),
    ),
    { id: 'nav:separator', type: 'separator' as const },
    place('nav:flagged', 'flagged', filter?.kind === 'flagged', {
      title: t('sidebar.flagged'),
      icon: Flag,
      route: view.flagged(),
    }),
    {
      ...place('nav:archived', 'flagged', filter?.kind === 'archived', {
        title: t('sidebar.archived'),
        icon: Archive,
        route: view.archived(),
      }),
      contextMenu: undefined,
    },
  ]
  const isPlaceShown = items.some((item) => 'variant' in item && item.variant === 'default')
  return {
    // While its section is closed, it stands for all places in it.
    variant: filter && !(isOpen && isPlaceShown) ? 'default' : 'ghost',
    items,
    sortable: { onReorder: (ids) => void reorder(ids) },
    contextMenu: {
      type: 'allSessions',
      onMarkAllRead: () => void onMarkAllSessionsRead(),
      onConfigureStatuses: editing.openFrom(entryId, 'edit-statuses'),
    },
  }
}
