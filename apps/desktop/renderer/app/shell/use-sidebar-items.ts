/*
 * Turns the fixed list of sidebar entries into items ready to draw. Each entry gets a title,
 * highlight, click handler and popover from common rules, and then whatever `more` holds under its
 * id is laid over them. Clicks share one path, `go`, and all menus share one `editing` state, so
 * at most one popover is open at a time. Which sections are open is stored per workspace.
 */
import { useAtomValue, useSetAtom } from 'jotai'
import { useTranslation } from 'react-i18next'
import { skillsAtom } from '@/atoms/page-cells'
import { collapseSessionNavigatorForProjectDraftAtom } from '@/atoms/project-tree'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useStoredSet } from '@/hooks/use-stored-set'
import { KEYS } from '@/lib/storage/local-storage'
import type { ViewRoute } from '@/navigation/compound-route'
import { shownListAtom } from '@/navigation/current-view'
import { navigate } from '@/navigation/navigate'
import { SIDEBAR_ENTRIES } from './sidebar-entries'
import type { LinkItem } from './sidebar-items'
import { useAutomationItems } from './use-automation-items'
import { useEditPopover } from './use-edit-popover'
import { useSessionItems } from './use-session-items'

const SESSIONS_ID = 'nav:allSessions'
const AUTOMATIONS_ID = 'nav:automations'

/** The sidebar's entries as they stand now. */
export function useSidebarItems(onViewChosen?: () => void): LinkItem[] {
  const { t } = useTranslation()
  const { navigator } = useAtomValue(shownListAtom)
  // Zero is turned into undefined below, so that no "0" stands beside the entry.
  const skillCount = useAtomValue(skillsAtom).length
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? ''
  // At first none is open: the workspaces get the room.
  const [openIds, setOpenIds] = useStoredSet(KEYS.expandedFolders, workspaceId)
  const showList = useSetAtom(collapseSessionNavigatorForProjectDraftAtom)
  const editing = useEditPopover()
  // Uncollapses the list before navigating, so that the chosen view's list can be seen. The
  // callback comes last and tells the caller that a choice was made.
  const go = (route: ViewRoute) => {
    showList(false)
    navigate(route)
    onViewChosen?.()
  }
  const handleToggleFolder = (id: string) => {
    // The copy keeps the current set untouched. `delete` returns false when the id wasn't there,
    // so a single call both closes an open section and detects a closed one that has to be added.
    const next = new Set(openIds)
    if (!next.delete(id)) next.add(id)
    setOpenIds(next)
  }
  const section = (id: string) => ({
    expandable: true,
    expanded: openIds.has(id),
    onToggle: () => handleToggleFolder(id),
  })
  // Two hooks are called while this object is built, so it must be built on every render, without
  // conditions. `section` is spread after their results and therefore has the last word on the
  // expanding fields.
  const more: Record<string, Partial<LinkItem>> = {
    [SESSIONS_ID]: {
      ...useSessionItems(SESSIONS_ID, openIds.has(SESSIONS_ID), editing, go),
      ...section(SESSIONS_ID),
    },
    'nav:skills': {
      label: skillCount || undefined,
      contextMenu: { type: 'skills', onAddSkill: editing.openFrom('nav:skills', 'add-skill') },
    },
    [AUTOMATIONS_ID]: {
      ...useAutomationItems(AUTOMATIONS_ID, openIds.has(AUTOMATIONS_ID), editing, go),
      ...section(AUTOMATIONS_ID),
    },
    'nav:sources': {
      contextMenu: { type: 'sources', onAddSource: editing.openFrom('nav:sources', 'add-source') },
    },
  }
  // The spread comes last on purpose: the session entry's own `variant` replaces the plain
  // navigator comparison, so it can lose the highlight to one of its items. An id missing from
  // `more` spreads undefined, which adds nothing.
  return SIDEBAR_ENTRIES.map((entry) => ({
    id: entry.id,
    title: t(entry.titleKey),
    icon: entry.icon,
    variant: entry.navigator === navigator ? 'default' : 'ghost',
    onClick: () => go(entry.route),
    popover: editing.drawFor(entry.id),
    ...more[entry.id],
  }))
}
