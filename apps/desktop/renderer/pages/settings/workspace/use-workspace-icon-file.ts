/*
 * Finds a workspace's icon by trying file names such as `./icon.png` in turn, and writes a new one
 * under the name that fits its type, after which it loads again.
 */
import { useCallback, useEffect, useState } from 'react'
import { readWorkspaceIcon } from '@/components/workspace/use-workspace-icons'

/**
 * Decides both which types the file input asks for and under which extension a picture is written.
 */
const EXTENSIONS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/svg+xml': 'svg',
  'image/webp': 'webp',
  'image/gif': 'gif',
}

export const ICON_TYPES = Object.keys(EXTENSIONS).join(',')

/** The icon in the workspace's folder, also of one that lies on another machine. */
export function useWorkspaceIconFile(workspaceId: string) {
  const [iconUrl, setIconUrl] = useState<string>()
  const load = useCallback(async (): Promise<string | undefined> => {
    // A read that fails counts as a missing file, and the search goes on with the next name.
    for (const extension of ['png', 'jpg', 'jpeg', 'svg', 'webp', 'gif']) {
      const icon = await readWorkspaceIcon(workspaceId, `./icon.${extension}`).catch(() => null)
      if (icon) return icon
    }
    return undefined
  }, [workspaceId])
  useEffect(() => {
    // Keeps a late answer for a former workspace from replacing the present icon.
    let isShown = true
    void load().then((icon) => isShown && setIconUrl(icon))
    return () => {
      isShown = false
    }
  }, [load])

  /** Fails for a file that is no picture; the former icon then stays. */
  async function upload(file: File): Promise<void> {
    const extension = EXTENSIONS[file.type]
    if (!extension) throw new Error(`Invalid file type: ${file.type || file.name}`)
    const base64 = await readAsBase64(file)
    await window.desktopApi.writeWorkspaceImage(workspaceId, `./icon.${extension}`, base64, file.type)
    setIconUrl(await load())
  }

  return { iconUrl, upload }
}

function readAsBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    // From 'data:image/png;base64,iVBO' this takes 'iVBO'; base64 text has no comma itself.
    reader.onload = () => resolve((reader.result as string).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error ?? new Error('The file could not be read'))
    reader.readAsDataURL(file)
  })
}
