import { use, useCallback } from 'react'
import { usePlatform } from '../lib/platform-actions'
import { useLoaded } from '../lib/use-loaded'
import { resolveBlockPath } from './blocks/block-file'
import { linkTarget } from './link-target'
import { MarkdownContext } from './markdown-context'
import { MarkdownLink } from './MarkdownLink'

export interface MarkdownImageProps {
  src: string
  alt: string
}

/**
 * Files are shown. An address of another machine is only a link: loading it would tell that machine that,
 * and by its address what, this answer was read.
 */
export function MarkdownImage({ src, alt }: MarkdownImageProps) {
  const { onReadFileDataUrl } = usePlatform()
  const { folder, workingFolder } = use(MarkdownContext)
  const load = useCallback(
    async (address: string) => {
      if (/^data:image\//i.test(address)) return address
      const file = linkTarget(address)
      if (file?.kind !== 'file' || !onReadFileDataUrl) return undefined
      const path = resolveBlockPath(file.target, folder)
      const worked = resolveBlockPath(file.target, workingFolder)
      const isElsewhere = workingFolder !== undefined && worked !== path
      const fromWork = isElsewhere && (await onReadFileDataUrl(worked).catch(() => undefined))
      return fromWork || onReadFileDataUrl(path)
    },
    [onReadFileDataUrl, folder, workingFolder],
  )
  const { value } = useLoaded(src, load)
  if (value) return <img src={value} alt={alt} className="max-h-96 max-w-full rounded-lg shadow-thin" />
  return <MarkdownLink href={src}>{alt || src}</MarkdownLink>
}
