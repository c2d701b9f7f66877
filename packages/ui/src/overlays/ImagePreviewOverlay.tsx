/*
 * Loads a picture as a data URL and shows it in an area that can be zoomed. A spinner stands in as
 * long as there is neither a value nor an error.
 */
import { Image } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useLoaded } from '../lib/use-loaded'
import { CenteredSpinner } from './CenteredSpinner'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge } from './PreviewHeader'
import { ZoomableArea } from './ZoomableArea'

export interface ImagePreviewOverlayProps extends PreviewProps {
  filePath: string
  /** Another one reads the file again. */
  version?: number
  /** Must keep its identity: a new one loads again. */
  loadDataUrl: (path: string) => Promise<string>
}

export function ImagePreviewOverlay({ filePath, version, loadDataUrl, ...frame }: ImagePreviewOverlayProps) {
  const { t } = useTranslation()
  const { value, error } = useLoaded(filePath, loadDataUrl, version)
  // The zoomable area is keyed by the path, so another file starts with a fresh one instead of
  // inheriting the zoom of the last. A new `version` alone doesn't change that key.
  return (
    <PreviewFrame
      {...frame}
      title={filePath}
      filePath={filePath}
      badge={<PreviewHeaderBadge icon={Image} label={t('preview.image')} variant="purple" />}
      error={error}
      className="overflow-hidden"
    >
      {value && (
        <ZoomableArea key={filePath}>
          <img
            src={value}
            alt={filePath}
            draggable={false}
            className="picture-paper max-h-full max-w-full p-4"
          />
        </ZoomableArea>
      )}
      {!value && !error && <CenteredSpinner />}
    </PreviewFrame>
  )
}
