/*
 * Loads the bytes of a PDF through useLoaded and hands them to the lazily loaded pages inside the
 * common preview frame. A spinner covers both waits, first for the bytes and then for the code
 * that draws them. A failed load goes to the frame as its error.
 */
import { FileText } from 'lucide-react'
import { Suspense, lazy } from 'react'
import { useLoaded } from '../lib/use-loaded'
import { CenteredSpinner } from './CenteredSpinner'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge } from './PreviewHeader'

/**
 * Imported when the first PDF has its bytes, which keeps the reader out of what this module loads
 * at its start.
 */
const PdfPages = lazy(() => import('./PdfPages'))

export interface PDFPreviewOverlayProps extends PreviewProps {
  filePath: string
  /** Another one reads the file again. */
  version?: number
  /** Must keep its identity: a new one loads again. */
  loadPdfData: (path: string) => Promise<Uint8Array>
}

export function PDFPreviewOverlay({ filePath, version, loadPdfData, ...frame }: PDFPreviewOverlayProps) {
  const { value, error } = useLoaded(filePath, loadPdfData, version)
  return (
    <PreviewFrame
      {...frame}
      title={filePath}
      filePath={filePath}
      badge={<PreviewHeaderBadge icon={FileText} label="PDF" variant="red" />}
      error={error}
      className="bg-muted"
    >
      {value && (
        <Suspense fallback={<CenteredSpinner />}>
          <PdfPages data={value} />
        </Suspense>
      )}
      {!value && !error && <CenteredSpinner />}
    </PreviewFrame>
  )
}
