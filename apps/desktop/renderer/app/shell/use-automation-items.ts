/*
 * Derives the automations' part of the sidebar from two atoms, the list that is shown and the
 * automations themselves. It keeps no state: whether the section is open, the editor and the
 * navigation come from the caller.
 */
import { useAtomValue } from 'jotai'
import { Bot, Clock, Webhook } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { automationsAtom } from '@/atoms/automations'
import { countAutomationTypes } from '@/lib/automations/automation-events'
import type { ViewRoute } from '@/navigation/compound-route'
import { shownListAtom } from '@/navigation/current-view'
import { routes } from '@/navigation/routes'
import type { LinkItem } from './sidebar-items'
import type { EntryEditing } from './use-edit-popover'

const { view } = routes
/**
 * "as const" keeps each type a literal, which can then index the counts and be compared with the
 * filter.
 */
const TYPES = [
  { type: 'scheduled', titleKey: 'sidebar.scheduled', icon: Clock, route: view.automationsScheduled() },
  { type: 'event', titleKey: 'sidebar.eventBased', icon: Webhook, route: view.automationsEvent() },
  { type: 'agentic', titleKey: 'sidebar.agentic', icon: Bot, route: view.automationsAgentic() },
] as const

/** What the entry of the automations has beside its name: a section with their types, and how many there are of each. */
export function useAutomationItems(
  entryId: string,
  isOpen: boolean,
  editing: EntryEditing,
  go: (route: ViewRoute) => void,
): Partial<LinkItem> {
  const { t } = useTranslation()
  const state = useAtomValue(shownListAtom)
  // A count of 0 becomes undefined as a label, so an empty type shows no number.
  const counts = countAutomationTypes(useAtomValue(automationsAtom))
  const isShown = state.navigator === 'automations'
  // Undefined with another list or without a filter, and then none of the types is highlighted.
  const shownType = isShown ? state.filter?.automationType : undefined
  // Popover and menu share the id, so the editor opens at the entry whose menu asked for it.
  const menuOf = (id: string): Partial<LinkItem> => ({
    popover: editing.drawFor(id),
    contextMenu: { type: 'automations', onAddAutomation: editing.openFrom(id, 'automation-config') },
  })
  return {
    ...menuOf(entryId),
    // While its section is closed, it stands for all types.
    variant: isShown && !(isOpen && shownType) ? 'default' : 'ghost',
    items: TYPES.map(({ type, titleKey, icon, route }) => ({
      id: `${entryId}:${type}`,
      title: t(titleKey),
      icon,
      label: counts[type] || undefined,
      variant: type === shownType ? 'default' : 'ghost',
      compact: true,
      onClick: () => go(route),
      ...menuOf(`${entryId}:${type}`),
    })),
  }
}
