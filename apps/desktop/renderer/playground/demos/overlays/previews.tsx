/*
 * Shows overlays in the gallery in two ways. embedded keeps an overlay open inside a box of fixed
 * height, while the two playground components hold their own isOpen state, which a button sets to
 * true and onClose sets back to false. Links and files opened from the document are only written
 * to the console.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  DocumentFormattedMarkdownOverlay,
  type DocumentFormattedMarkdownOverlayProps,
} from '@lumet/ui/overlays/DocumentFormattedMarkdownOverlay'
import { PreviewFrame, type PreviewProps } from '@lumet/ui/overlays/PreviewFrame'
import { useState, type ComponentType } from 'react'
import { SampleDataTable } from './SampleDataTable'

/** An overlay in its place: always open, and as high as a page needs. */
export function embedded<Props extends PreviewProps>(Overlay: ComponentType<Props>) {
  // Call this once at module level: each call makes a new component type, and React remounts what
  // it drew with another one.
  return function EmbeddedOverlay(props: Omit<Props, keyof PreviewProps>) {
    // The fixed fields come after the spread and so win over passed ones. TypeScript can't put a
    // generic Props together from parts, hence the cast.
    const all = { ...props, isOpen: true, embedded: true, onClose: () => {} } as Props
    return (
      <div className="h-[500px] w-full">
        <Overlay {...all} />
      </div>
    )
  }
}

type DocumentPlaygroundProps = Pick<DocumentFormattedMarkdownOverlayProps, 'content' | 'variant'>

/** Opens over the whole gallery. */
export function DocumentFormattedMarkdownOverlayPlayground(props: DocumentPlaygroundProps) {
  const [isOpen, setOpen] = useState(true)
  return (
    <div className="p-6">
      <Button onClick={() => setOpen(true)}>Open Document Overlay</Button>
      <DocumentFormattedMarkdownOverlay
        {...props}
        isOpen={isOpen}
        onClose={() => setOpen(false)}
        onOpenUrl={(url) => console.log('[Playground] Open URL:', url)}
        onOpenFile={(path) => console.log('[Playground] Open file:', path)}
      />
    </div>
  )
}

export function DataTableOverlayPlayground({ title, subtitle }: { title: string; subtitle?: string }) {
  const [isOpen, setOpen] = useState(true)
  return (
    <div className="p-6">
      <Button onClick={() => setOpen(true)}>Open Data Table</Button>
      <PreviewFrame isOpen={isOpen} onClose={() => setOpen(false)} title={title} subtitle={subtitle}>
        <SampleDataTable />
      </PreviewFrame>
    </div>
  )
}
