import { useCallback } from 'react'
import { usePlatform } from '../lib/platform-actions'
import { useLoaded } from '../lib/use-loaded'
import { useBlockPath } from './blocks/block-file'
import { linkTarget } from './link-target'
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
  const resolve = useBlockPath()
  const load = useCallback(
    async (address: string) => {
      if (/^data:image\//i.test(address)) return address
      const file = linkTarget(address)
      return file?.kind === 'file' ? onReadFileDataUrl?.(resolve(file.target)) : undefined
    },
    [onReadFileDataUrl, resolve],
  )
  const { value } = useLoaded(src, load)
  if (value) return <img src={value} alt={alt} className="max-h-96 max-w-full rounded-lg shadow-thin" />
  return <MarkdownLink href={src}>{alt || src}</MarkdownLink>
}
