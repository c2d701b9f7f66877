import { use, useCallback } from 'react'
import { usePlatform } from '../lib/platform-actions'
import { useLoaded } from '../lib/use-loaded'
import { readNamedFile } from './blocks/block-file'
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
      return (await readNamedFile(file.target, [workingFolder, folder], onReadFileDataUrl)).value
    },
    [onReadFileDataUrl, folder, workingFolder],
  )
  const { value } = useLoaded(src, load)
  if (value) return <img src={value} alt={alt} className="max-h-96 max-w-full rounded-lg shadow-thin" />
  return <MarkdownLink href={src}>{alt || src}</MarkdownLink>
}
