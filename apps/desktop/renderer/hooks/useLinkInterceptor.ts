import type { FileStart } from '@lumet/shared/protocol/file-requests'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { classifyFile, getLanguageFromPath } from '@lumet/ui/lib/file-kinds'
import { useEffect, useRef, useState } from 'react'

type TextPreview = { filePath: string; content: string; isCut?: boolean; error?: string }

/** A log of 20 MB would block the window for half a minute. */
const MAX_TEXT_BYTES = 1_000_000

/** The one file that a window shows beside its chat. */
export type FilePreviewState =
  /** Read while it is shown, and again for each version: the agent may have drawn it anew. */
  | { type: 'image' | 'pdf'; filePath: string; version: number }
  | ({ type: 'code'; language: string } & TextPreview)
  | ({ type: 'markdown' | 'json' | 'text' } & TextPreview)

export interface LinkInterceptorOptions {
  openFileExternal: (path: string) => Promise<void>
  openUrl: (url: string) => Promise<void>
  showInFolder: (path: string) => Promise<void>
  /** Tells each change of the file until the undo is called. */
  followFile: (path: string, onChange: () => void) => () => void
  readFileStart: (path: string, maxBytes: number) => Promise<FileStart>
  readFileDataUrl: (path: string) => Promise<string>
  readFileBinary: (path: string) => Promise<Uint8Array>
}

export interface LinkInterceptorResult {
  handleOpenFile: (path: string) => void
  handleOpenUrl: (url: string) => void
  openFileExternal: (path: string) => void
  previewState: FilePreviewState | null
  closePreview: () => void
  openCurrentExternal: () => void
  revealCurrentInFinder: () => void
  readFileDataUrl: (path: string) => Promise<string>
  readFileBinary: (path: string) => Promise<Uint8Array>
}

/** Shows what the app can show, and leaves all else to other programs. Its functions never change. */
export function useLinkInterceptor(options: LinkInterceptorOptions): LinkInterceptorResult {
  const [previewState, setPreviewState] = useState<FilePreviewState | null>(null)
  const lastRead = useRef(0)
  const leaveFile = useRef<() => void>(undefined)
  useEffect(() => () => leaveFile.current?.(), [])

  const handleOpenFile = async (path: string) => {
    const { canPreview, type } = classifyFile(path)
    if (!canPreview || !type) return void options.openFileExternal(path)
    let isLeft = false
    let shown = 0
    const read = async () => {
      const version = ++lastRead.current
      const preview =
        type === 'image' || type === 'pdf'
          ? { type, filePath: path, version }
          : await readPreview(type, path, options.readFileStart)
      // Another file was opened, the preview closed, or a later version read, while this one was.
      if (isLeft || version < shown) return
      shown = version
      setPreviewState(preview)
    }
    leaveFile.current?.()
    // Before it is read, so that no change falls between.
    const unfollow = options.followFile(path, () => void read())
    leaveFile.current = () => {
      isLeft = true
      unfollow()
    }
    await read()
  }

  const functions = useStableCallbacks({
    handleOpenFile: (path: string) => void handleOpenFile(path),
    handleOpenUrl: (url: string) => void options.openUrl(url),
    openFileExternal: (path: string) => void options.openFileExternal(path),
    closePreview: () => {
      leaveFile.current?.()
      setPreviewState(null)
    },
    openCurrentExternal: () => {
      if (previewState) void options.openFileExternal(previewState.filePath)
    },
    revealCurrentInFinder: () => {
      if (previewState) void options.showInFolder(previewState.filePath)
    },
    readFileDataUrl: (path: string) => options.readFileDataUrl(path),
    readFileBinary: (path: string) => options.readFileBinary(path),
  })
  return { ...functions, previewState }
}

async function readPreview(
  type: 'code' | 'markdown' | 'json' | 'text',
  filePath: string,
  readFileStart: LinkInterceptorOptions['readFileStart'],
): Promise<FilePreviewState> {
  const text: TextPreview = { filePath, content: '' }
  try {
    const start = await readFileStart(filePath, MAX_TEXT_BYTES)
    text.content = start.text
    text.isCut = !start.isWhole
  } catch (error) {
    text.error = (error instanceof Error && error.message) || 'Failed to read file'
  }
  return type === 'code' ? { type, language: getLanguageFromPath(filePath), ...text } : { type, ...text }
}
