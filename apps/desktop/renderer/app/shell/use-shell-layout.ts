/*
 * Holds the widths and visibility of the sidebar and session list in stored state and offers the
 * operations that change them. Widths are clamped both when written and when read, so callers get
 * a value within the limits whatever was stored.
 */
import { useMemo } from 'react'
import { useStored } from '@/app/use-stored'
import * as storage from '@/lib/storage/local-storage'

const SIDEBAR_MIN_WIDTH = 180
const SIDEBAR_MAX_WIDTH = 320
const SESSION_LIST_MIN_WIDTH = 240
const SESSION_LIST_MAX_WIDTH = 480

/**
 * For the sidebar, 500 becomes 320 and 100 becomes 180, while 210 stays.
 */
const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

/** Sizes and visibility of the columns beside the content, as they were left. */
export function useShellLayout() {
  const [isSidebarVisible, setSidebarVisible] = useStored<boolean>(storage.KEYS.sidebarVisible, true)
  const [isFocusMode, setFocusMode] = useStored<boolean>(storage.KEYS.focusModeEnabled, false)
  const [sidebarWidth, setSidebarWidth] = useStored<number>(storage.KEYS.sidebarWidth, 210)
  const [sessionListWidth, setSessionListWidth] = useStored<number>(storage.KEYS.sessionListWidth, 280)
  const operations = useMemo(
    () => ({
      /** Out of focus mode it comes back. */
      toggleSidebar: () => {
        // In focus mode the result is true whatever was stored, so the key brings the sidebar back
        // instead of flipping a value nobody sees. Outside it the value simply flips.
        // `isFocusMode` comes from the closure and must stay in the dependency list.
        setSidebarVisible((isVisible) => !isVisible || isFocusMode)
        setFocusMode(false)
      },
      toggleFocusMode: () => setFocusMode((isOn) => !isOn),
      resizeSidebar: (width: number) => setSidebarWidth(clamp(width, SIDEBAR_MIN_WIDTH, SIDEBAR_MAX_WIDTH)),
      resizeSessionList: (width: number) =>
        setSessionListWidth(clamp(width, SESSION_LIST_MIN_WIDTH, SESSION_LIST_MAX_WIDTH)),
    }),
    [isFocusMode, setSidebarVisible, setFocusMode, setSidebarWidth, setSessionListWidth],
  )
  return {
    isSidebarVisible,
    isFocusMode,
    sidebarWidth: clamp(sidebarWidth, SIDEBAR_MIN_WIDTH, SIDEBAR_MAX_WIDTH),
    sessionListWidth: clamp(sessionListWidth, SESSION_LIST_MIN_WIDTH, SESSION_LIST_MAX_WIDTH),
    ...operations,
  }
}
