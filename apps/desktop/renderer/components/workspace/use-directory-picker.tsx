import { FILES } from '@lumet/shared/protocol/contracts/files'
import { useAtomValue } from 'jotai'
import { useState, type ReactNode } from 'react'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { sayWhyNot } from '@/operations/say-why-not'
import { ServerDirectoryBrowser } from './ServerDirectoryBrowser'

export interface DirectoryPicker {
  pick: () => Promise<void>
  /** To be drawn beside what picks: the folders of another machine are shown there. */
  browser: ReactNode
}

export interface DirectoryPickerOptions {
  /** On the machine of the window's workspace, not of the app's own server. */
  ofWorkspace?: boolean
  initialPath?: string
}

/** Lets the user choose a folder on the machine where it is used. Nothing happens when they choose none. */
export function useDirectoryPicker(
  onPick: (folder: string) => void,
  { ofWorkspace = false, initialPath }: DirectoryPickerOptions = {},
): DirectoryPicker {
  const [isBrowsing, setBrowsing] = useState(false)
  const hasTwoServers = Boolean(useAtomValue(windowWorkspaceAtom)?.remoteServer)
  const api = window.desktopApi

  const pick = async () => {
    try {
      const { mode } = await api.getTransportConnectionState()
      if (mode === 'remote' && (ofWorkspace || !hasTwoServers)) {
        setBrowsing(true)
        return
      }
      const folder = await api.openFolderDialog()
      if (folder) onPick(folder)
    } catch (error) {
      sayWhyNot(error, 'toast.failedToOpenFolderPicker')
    }
  }
  const browser = isBrowsing && (
    <ServerDirectoryBrowser
      mode={api.isChannelAvailable(FILES.listServerDirectory.channel) ? 'browse' : 'manual'}
      initialPath={initialPath || undefined}
      onCancel={() => setBrowsing(false)}
      onSelect={(folder) => {
        setBrowsing(false)
        onPick(folder)
      }}
    />
  )
  return { pick, browser }
}
