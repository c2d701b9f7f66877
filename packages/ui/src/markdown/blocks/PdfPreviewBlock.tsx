/*
 * Shows each PDF that a block's JSON names in a frame of its own, one below the other. Every file
 * is read by itself, so one that fails gives way to the fallback while the others stay.
 */
import { parseFileSpec, type FileItem } from '@lumet/core/file-spec'
import { lazy } from 'react'
import { usePlatform } from '../../lib/platform-actions'
import { BlockFallback } from './BlockFallback'
import { BlockFrame } from './BlockFrame'
import { BlockPlaceholder } from './BlockPlaceholder'
import { useBlockFile } from './block-file'

/**
 * Suspends until its module has loaded, so a Suspense boundary has to stand somewhere above.
 */
const PdfPages = lazy(() => import('../../overlays/PdfPages'))

export default function PdfPreviewBlock({ code }: { code: string }) {
  const { title, items } = parseFileSpec(code)
  // An item's own label wins; items without one share the block's title.
  return items.map((item) => (
    <PdfFile key={item.src} item={item} title={item.label ?? title ?? item.src} code={code} />
  ))
}

function PdfFile({ item: { src }, title, code }: { item: FileItem; title: string; code: string }) {
  const { onReadFileBinary } = usePlatform()
  const { value, path, error } = useBlockFile(src, onReadFileBinary)
  if (error) return <BlockFallback code={code} language="json" reason={error} />
  if (!value) return <BlockPlaceholder />
  return (
    <BlockFrame
      title={title}
      filePath={path}
      className="h-[26rem] overflow-auto bg-muted"
      fullscreen={
        <div className="size-full overflow-auto bg-muted">
          <PdfPages data={value} />
        </div>
      }
    >
      <PdfPages data={value} />
    </BlockFrame>
  )
}
