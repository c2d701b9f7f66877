import type { ShownFile } from '@lumet/shared/sessions/message-types'
import { createContext, use, type ReactNode } from 'react'

/** What the host of these components can do with files, links and its window. Missing ones are not offered. */
export interface PlatformActions {
  /** Shows the file in a preview if it can, else in its application. */
  onOpenFile?: (path: string) => void
  onOpenFileExternal?: (path: string) => void
  onOpenUrl?: (url: string) => void
  onOpenUrlExternal?: (url: string) => void
  onReadFile?: (path: string) => Promise<string>
  onReadFileDataUrl?: (path: string) => Promise<string>
  onReadFileBinary?: (path: string) => Promise<Uint8Array>
  /** Where a file still is as an answer showed it, if anywhere. */
  onFindShownFile?: (file: ShownFile, sessionFolder: string) => Promise<string | null>
  onRevealInFinder?: (path: string) => void
  /** Such as "Finder". */
  fileManagerName?: string
  /** The window buttons that macOS draws over the page's upper left corner. */
  onSetTrafficLightsVisible?: (visible: boolean) => void
}

const PlatformContext = createContext<PlatformActions>({})

/** Give it a record that keeps its identity: everything below is drawn again when that changes. */
export function PlatformProvider({ actions, children }: { actions: PlatformActions; children: ReactNode }) {
  return <PlatformContext value={actions}>{children}</PlatformContext>
}

export function usePlatform(): PlatformActions {
  return use(PlatformContext)
}
