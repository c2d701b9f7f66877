import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useEffect, useState } from 'react'

type WithIcon = Pick<Workspace, 'id' | 'iconUrl'>

/** What was read of icon files, for all of the page. `source` tells the file and when it was changed. */
const readIcons = new Map<string, { source: string; dataUrl: string }>()

/** A displayable address for each workspace that has an icon. */
export function useWorkspaceIcons(workspaces: readonly WithIcon[]): Record<string, string> {
  const [, redraw] = useState(0)
  const wanted = JSON.stringify(workspaces.map(({ id, iconUrl }) => ({ id, iconUrl })))
  useEffect(() => {
    let isWanted = true
    void (async () => {
      for (const workspace of JSON.parse(wanted) as WithIcon[]) {
        if (!isWanted) return
        if (getIcon(workspace) || !workspace.iconUrl?.startsWith('file://')) continue
        if (await readIcon(workspace.id, workspace.iconUrl)) redraw((count) => count + 1)
      }
    })()
    return () => {
      isWanted = false
    }
  }, [wanted])
  return Object.fromEntries(
    workspaces.flatMap((workspace) => {
      const icon = getIcon(workspace)
      return icon ? [[workspace.id, icon]] : []
    }),
  )
}

function getIcon({ id, iconUrl }: WithIcon): string | undefined {
  if (!iconUrl || /^https?:\/\//i.test(iconUrl)) return iconUrl
  const read = readIcons.get(id)
  return read?.source === iconUrl ? read.dataUrl : undefined
}

/** A page can't load files itself. */
async function readIcon(workspaceId: string, source: string): Promise<boolean> {
  const name = source.split('?')[0]!.split('/').at(-1)
  if (!name) return false
  try {
    const dataUrl = await readWorkspaceIcon(workspaceId, name)
    if (dataUrl) readIcons.set(workspaceId, { source, dataUrl })
    return Boolean(dataUrl)
  } catch (error) {
    console.error(`Failed to load icon for workspace ${workspaceId}:`, error)
    return false
  }
}

/** An image file of the workspace's folder as a displayable address. Drawings come as their text. */
export async function readWorkspaceIcon(workspaceId: string, name: string): Promise<string | null> {
  const image = await window.desktopApi.readWorkspaceImage(workspaceId, name)
  return image && name.endsWith('.svg') ? `data:image/svg+xml,${encodeURIComponent(image)}` : image
}
