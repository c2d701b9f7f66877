import { linkTarget } from '@lumet/core/link-target'
import { useCallback } from 'react'
import { usePlatform } from '../lib/platform-actions'
import { useLoaded } from '../lib/use-loaded'
import { useBlockFileReader } from './blocks/block-file'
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
  const readFile = useBlockFileReader(onReadFileDataUrl, true)
  const load = useCallback(
    async (address: string) => {
      if (/^data:image\//i.test(address)) return address
      const file = linkTarget(address)
      if (file?.kind !== 'file' || !onReadFileDataUrl) return undefined
      return (await readFile(file.target)).value
    },
    [onReadFileDataUrl, readFile],
  )
  const { value } = useLoaded(src, load)
  if (value) {
    return <img src={value} alt={alt} className="picture-paper max-h-96 max-w-full rounded-lg shadow-thin" />
  }
  return <MarkdownLink href={src}>{alt || src}</MarkdownLink>
}
