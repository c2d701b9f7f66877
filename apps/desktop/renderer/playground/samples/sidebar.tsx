/*
 * Renders the left sidebar from items built by one helper, which ties them to two pieces of state:
 * the ids that are closed and the one that is shown. Choosing a menu action changes no item; it
 * logs the callback's name and the id it was given.
 */
import { Bot, Filter, Plug, Tag } from 'lucide-react'
import { useState } from 'react'
import { LeftSidebar } from '@/app/shell/LeftSidebar'
import type { LinkItem } from '@/app/shell/sidebar-items'
import type { SidebarMenuProps } from '@/app/shell/SidebarMenu'
import { log } from '../mock-log'

// Replaces openUrl alone, as the module loads, and leaves the rest of the API object in place.
Object.assign(window.desktopApi, { openUrl: async (url: string) => log('openUrl', url) })

const say = (name: string) => (id?: string) => log(name, id)
const labels = {
  type: 'labels' as const,
  onAddLabel: say('onAddLabel'),
  onConfigureLabels: say('onConfigureLabels'),
  onDeleteLabel: say('onDeleteLabel'),
}
const views = {
  type: 'views' as const,
  onConfigureViews: say('onConfigureViews'),
  onDeleteView: say('onDeleteView'),
}

/** The sidebar's list with all kinds of menus, also those for which the window has no entry. */
export default function SidebarSample() {
  const [closed, setClosed] = useState<string[]>([])
  const [shown, setShown] = useState('labels')
  // The id is also the title. Nested items share the same two states with their parents, so an id
  // must be unique in the whole tree.
  const entry = (id: string, icon: LinkItem['icon'], contextMenu: SidebarMenuProps, items?: LinkItem[]) => ({
    id,
    icon,
    contextMenu,
    items,
    title: id,
    variant: id === shown ? ('default' as const) : ('ghost' as const),
    onClick: () => setShown(id),
    expandable: items !== undefined,
    expanded: !closed.includes(id),
    // Closed ids are kept, not open ones, so items start expanded: the first toggle of 'labels'
    // adds it, the second removes it.
    onToggle: () =>
      setClosed((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id])),
  })
  return (
    <main className="w-60 p-4">
      <LeftSidebar
        getSidebarItemProps={() => ({})}
        items={[
          entry('labels', Tag, labels, [
            entry('bug', Tag, { ...labels, labelId: 'bug' }),
            entry('priority', Tag, { ...labels, labelId: 'priority' }),
          ]),
          entry('views', Filter, views, [entry('new', Filter, { ...views, viewId: 'new' })]),
          { id: 'rule', type: 'separator' },
          entry('sources', Plug, { type: 'sources', onAddSource: say('onAddSource') }),
          entry('MCP servers', Plug, { type: 'sources', sourceType: 'mcp', onAddSource: say('onAddSource') }),
          entry('automations', Bot, { type: 'automations', onAddAutomation: say('onAddAutomation') }),
        ]}
      />
    </main>
  )
}
