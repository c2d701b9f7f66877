/*
 * Shows a parsed JSON value as a tree in a preview frame and offers it for copying as text
 * indented by two spaces.
 */
import { writeExactJson } from '@lumet/core/exact-json'
import { Braces } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { JsonTree } from '../code/JsonTree'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge } from './PreviewHeader'

export interface JSONPreviewOverlayProps extends PreviewProps {
  /** Already parsed. */
  data: unknown
  title?: string
  filePath?: string
  error?: string
}

/**
 * The title stays "JSON" unless one is given, even with a `filePath`. An error takes the place of
 * the tree.
 */
export function JSONPreviewOverlay({
  data,
  title = 'JSON',
  filePath,
  error,
  ...frame
}: JSONPreviewOverlayProps) {
  const { t } = useTranslation()
  return (
    <PreviewFrame
      {...frame}
      title={title}
      filePath={filePath}
      badge={<PreviewHeaderBadge icon={Braces} label="JSON" variant="blue" />}
      copyText={() => writeExactJson(data, 2)}
      error={error}
      errorTitle={t('preview.badJson')}
    >
      {!error && <JsonTree data={data} className="p-4 pl-2" />}
    </PreviewFrame>
  )
}
