/*
 * Shows one previewed file in the overlay that fits its kind. The state names the kind, and the
 * switch hands its content or, for images and PDFs, its path and a loader to the overlay, so that
 * those two fetch their bytes themselves. JSON is parsed here first and falls back to the code
 * view when there is no value to show.
 */
import { parseExactJson } from '@lumet/core/exact-json'
import { CodePreviewOverlay } from '@lumet/ui/overlays/CodePreviewOverlay'
import { DocumentFormattedMarkdownOverlay } from '@lumet/ui/overlays/DocumentFormattedMarkdownOverlay'
import { ImagePreviewOverlay } from '@lumet/ui/overlays/ImagePreviewOverlay'
import { JSONPreviewOverlay } from '@lumet/ui/overlays/JSONPreviewOverlay'
import { PDFPreviewOverlay } from '@lumet/ui/overlays/PDFPreviewOverlay'
import { useMemo } from 'react'
import type { FilePreviewState } from '@/hooks/useLinkInterceptor'

export interface FilePreviewRendererProps {
  state: FilePreviewState
  onClose: () => void
  loadDataUrl: (path: string) => Promise<string>
  loadPdfData: (path: string) => Promise<Uint8Array>
  isDark: boolean
  /** In a panel of the window instead of over it. */
  embedded?: boolean
}

export function FilePreviewRenderer({
  state,
  onClose,
  loadDataUrl,
  loadPdfData,
  isDark,
  embedded = false,
}: FilePreviewRendererProps) {
  const { filePath } = state
  // Parsed outside the switch because a hook must run on every render, whatever the type; a new
  // state object parses again.
  const json = useMemo(() => (state.type === 'json' ? parseJson(state.content) : undefined), [state])
  // It counts as open for as long as it is rendered, so closing is left to what onClose does.
  const frame = { isOpen: true, onClose, embedded, filePath, theme: isDark ? 'dark' : 'light' } as const
  switch (state.type) {
    case 'image':
      return <ImagePreviewOverlay {...frame} version={state.version} loadDataUrl={loadDataUrl} />
    case 'pdf':
      return <PDFPreviewOverlay {...frame} version={state.version} loadPdfData={loadPdfData} />
    case 'code':
      return <CodePreviewOverlay {...frame} {...pickText(state)} language={state.language} />
    case 'text':
      return <CodePreviewOverlay {...frame} {...pickText(state)} language="plaintext" />
    case 'markdown': {
      const variant = isPlanFile(filePath) ? 'plan' : 'response'
      return <DocumentFormattedMarkdownOverlay {...frame} {...pickText(state)} variant={variant} />
    }
    case 'json':
      // Text that fails to parse gives undefined and is shown as it stands, and so is a file that
      // holds just null.
      if (json == null) return <CodePreviewOverlay {...frame} {...pickText(state)} language="json" />
      return (
        <JSONPreviewOverlay {...frame} data={json} title={filePath.split('/').at(-1)} error={state.error} />
      )
  }
}

function pickText({ content, isCut, error }: { content: string; isCut?: boolean; error?: string }) {
  // Only these three fields go on, so that the rest of the state, such as its type, is not spread
  // into the overlay's props.
  return { content, isCut, error }
}

function isPlanFile(path: string): boolean {
  // "plans/a.md" and "x/plans/sub/b.md" match, but "myplans/a.md" does not, as the folder's name
  // must be whole.
  return /(^|\/)plans\/.*\.md$/.test(path)
}

function parseJson(text: string): unknown {
  try {
    return parseExactJson(text)
  } catch {
    return undefined
  }
}
