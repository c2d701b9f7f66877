import { Toaster } from '@lumet/ui/controls/Toaster'
import { useAtomValue } from 'jotai'
import { dockedBrowserAtom } from '@/atoms/browser-instances'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { ThemeProvider } from '@/contexts/theme/ThemeProvider'
import { App } from '@/app/App'

/** Below the toolbar of the page beside the chats, whose address may be what is wrong. */
const TOP_BELOW_BROWSER_TOOLBAR = 112

/** The window in its theme, which its workspace may choose. */
export function Page() {
  return (
    <ThemeProvider activeWorkspaceId={useAtomValue(windowWorkspaceIdAtom)}>
      <App />
      <Toaster top={useAtomValue(dockedBrowserAtom) ? TOP_BELOW_BROWSER_TOOLBAR : undefined} />
    </ThemeProvider>
  )
}
