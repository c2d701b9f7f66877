import { Toaster } from '@lumet/ui/controls/Toaster'
import { useAtomValue } from 'jotai'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { ThemeProvider } from '@/contexts/theme/ThemeProvider'
import { App } from '@/app/App'

/** The window in its theme, which its workspace may choose. */
export function Page() {
  return (
    <ThemeProvider activeWorkspaceId={useAtomValue(windowWorkspaceIdAtom)}>
      <App />
      <Toaster />
    </ThemeProvider>
  )
}
