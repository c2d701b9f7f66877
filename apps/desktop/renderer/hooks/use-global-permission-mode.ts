import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { useAtom } from 'jotai'
import { globalPermissionModeAtom } from '@/atoms/window-state'
import { requireSuccess } from '@/lib/require-success'

/** The mode of all chats, and what stores another one. */
export function useGlobalPermissionMode() {
  const [mode, showMode] = useAtom(globalPermissionModeAtom)
  return {
    mode,
    change: async (mode: PermissionMode): Promise<void> => {
      await requireSuccess(window.desktopApi.setGlobalPermissionMode(mode))
      showMode(mode)
    },
    /** After something else may have changed it. */
    reload: async (): Promise<void> => {
      showMode(await window.desktopApi.getGlobalPermissionMode())
    },
  }
}
