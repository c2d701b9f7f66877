import type { ReactNode } from 'react'
import { useFocusZone } from '@/actions/focus-zones'
import { Panel } from './Panel'
import { PanelHeader } from '@/components/ui/PanelHeader'

export interface NavigatorPanelProps {
  title: string
  headerActions?: ReactNode
  /** Nothing in it can be pressed. */
  isInert?: boolean
  children?: ReactNode
}

/** The frame of the list beside the content. */
export function NavigatorPanel({ title, headerActions, isInert, children }: NavigatorPanelProps) {
  const { zoneRef } = useFocusZone({ zoneId: 'navigator', focusFirst: focusCurrentItem })
  return (
    <div ref={zoneRef} className="h-full" inert={isInert}>
      <Panel>
        <PanelHeader title={title} actions={headerActions} />
        {children}
      </Panel>
    </div>
  )
}

/** The item that is shown, or where Tab would go. */
function focusCurrentItem(): void {
  const zone = document.querySelector('[data-focus-zone="navigator"]')
  const items = [
    '[aria-selected="true"]',
    '[aria-current]',
    '[role="option"]',
    'li button',
    '[tabindex="0"]',
    'button',
  ]
  const item = items.map((item) => zone?.querySelector<HTMLElement>(item)).find(Boolean)
  item?.focus()
}
