import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { skillsAtom } from '@/atoms/page-cells'
import type { ViewRoute } from '@/navigation/compound-route'
import { navigate } from '@/navigation/navigate'
import { useNavigationState } from '@/navigation/navigation-context'
import { SIDEBAR_ENTRIES } from './sidebar-entries'
import type { LinkItem } from './sidebar-items'
import { useCollapsedItems } from './use-collapsed-items'
import { useEditPopover } from './use-edit-popover'
import { useSessionItems } from './use-session-items'

const SESSIONS_ID = 'nav:allSessions'
const CLOSED_AT_FIRST = [SESSIONS_ID]

/** The sidebar's entries as they stand now. */
export function useSidebarItems(onViewChosen?: () => void): LinkItem[] {
  const { t } = useTranslation()
  const { navigator } = useNavigationState()
  const skillCount = useAtomValue(skillsAtom).length
  const [closed, toggle] = useCollapsedItems(CLOSED_AT_FIRST)
  const editing = useEditPopover()
  const go = (route: ViewRoute) => {
    navigate(route)
    onViewChosen?.()
  }
  const isOpen = !closed.includes(SESSIONS_ID)
  const more: Record<string, Partial<LinkItem>> = {
    [SESSIONS_ID]: {
      ...useSessionItems(SESSIONS_ID, isOpen, editing, go),
      expandable: true,
      expanded: isOpen,
      onToggle: () => toggle(SESSIONS_ID),
    },
    'nav:skills': {
      label: skillCount || undefined,
      contextMenu: { type: 'skills', onAddSkill: editing.openFrom('nav:skills', 'add-skill') },
    },
    'nav:automations': {
      contextMenu: {
        type: 'automations',
        onAddAutomation: editing.openFrom('nav:automations', 'automation-config'),
      },
    },
    'nav:sources': {
      contextMenu: { type: 'sources', onAddSource: editing.openFrom('nav:sources', 'add-source') },
    },
  }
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
