import { useAtomValue } from 'jotai'
import { useEffect } from 'react'
import { useFocusOperations } from '@/actions/focus-zones'
import { focusedPanelIdAtom } from '@/navigation/panel-stack'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'

const getFocusedPanel = () => document.querySelector<HTMLElement>('[data-panel="focused"]')

/** The zone of the content is always the focused panel. */
export function useChatZone(): void {
  const { registerZone } = useFocusOperations()
  useEffect(
    () =>
      registerZone({
        id: 'chat',
        ref: {
          get current() {
            return getFocusedPanel()
          },
        },
        focusFirst: focusPanel,
      }),
    [registerZone],
  )

  const panelId = useAtomValue(focusedPanelIdAtom)
  useEffect(() => {
    // The panel before was closed, and the focus with it.
    if (document.activeElement === document.body) focusPanel()
  }, [panelId])
}

/** Where one writes, or the panel itself: the next Tab then leads to its first control. */
function focusPanel(): void {
  const panel = getFocusedPanel()
  ;(panel?.querySelector<HTMLElement>('[data-request], textarea') ?? panel)?.focus()
  // The composer of a chat puts the caret back to where it was.
  dispatchFocusInputEvent()
}
