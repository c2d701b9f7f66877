/*
 * Lays the shell's sidebar over the content with a dimming layer behind it. It registers as a
 * dismissible layer and takes the focus when it mounts. Choosing a page, a view or a new chat
 * calls onClose, as does a click on the dimmed part; a chosen view also brings up the compact list
 * and moves the focus there.
 */
import { ReturnFocus } from '@lumet/ui/controls/ReturnFocus'
import { useRegisterDismissibleLayer } from '@lumet/ui/lib/window-layers'
import { useSetAtom } from 'jotai'
import { useEffect, useMemo } from 'react'
import { flushSync } from 'react-dom'
import { useFocusOperations } from '@/actions/focus-zones'
import { isCompactListShownAtom } from '@/components/ui/compact-list'
import { ShellSidebar } from '@/app/shell/ShellSidebar'

export interface SidebarOverlayProps {
  onNewChat: () => void
  onClose: () => void
}

/** The sidebar of a narrow window, over the content until something is chosen. */
export function SidebarOverlay({ onNewChat, onClose }: SidebarOverlayProps) {
  const showList = useSetAtom(isCompactListShownAtom)
  const { focusZone } = useFocusOperations()
  useRegisterDismissibleLayer(
    useMemo(() => ({ id: 'sidebar', type: 'custom' as const, close: onClose }), [onClose]),
  )
  useEffect(() => focusZone('sidebar'), [focusZone])
  return (
    <>
      <ReturnFocus />
      <div className="absolute inset-0 z-panel animate-fade-in bg-black/20" onClick={onClose} />
      <aside className="absolute inset-y-0 left-0 z-panel w-64 bg-background pr-2 shadow-strong">
        <ShellSidebar
          onNewChat={() => {
            onClose()
            onNewChat()
          }}
          onPageChosen={onClose}
          onViewChosen={() => {
            // Both updates have to be committed before the focus moves: until then the list's
            // column may still be hidden and inert, and an inert element cannot take the focus.
            flushSync(() => {
              showList()
              onClose()
            })
            focusZone('navigator')
          }}
        />
      </aside>
    </>
  )
}
