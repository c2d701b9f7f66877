/*
 * Reads the pictures that a block's JSON names and shows them as a pile, with a full view that
 * opens from the top card. MarkdownImageBlock loads all files into one list, in which each entry
 * ends up with either a url or an error. ImageGallery then makes cards of the first kind and lines
 * of text of the second, and holds the index that the pile and the full view share.
 */
import { errorText } from '@lumet/core/error-text'
import { parseFileSpec, type FileItem, type FileSpec } from '@lumet/core/file-spec'
import { ImageOff } from 'lucide-react'
import { useCallback, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { usePlatform } from '../../lib/platform-actions'
import { useLoaded } from '../../lib/use-loaded'
import { PreviewFrame } from '../../overlays/PreviewFrame'
import { ZoomableArea } from '../../overlays/ZoomableArea'
import { useBlockFileReader } from './block-file'
import { BlockFallback } from './BlockFallback'
import { BlockPlaceholder } from './BlockPlaceholder'
import { ImageCardStack, type ImageCard } from './ImageCardStack'

interface ReadImage extends FileItem {
  url?: string
  path?: string
  error?: string
}

export function MarkdownImageBlock({ code }: { code: string }) {
  const { onReadFileDataUrl } = usePlatform()
  const readFile = useBlockFileReader(onReadFileDataUrl)
  // One picture that can't be read leaves the others.
  const read = useCallback(
    async (text: string) => {
      // Stands outside the try below: a text that can't be parsed fails the whole block, not a
      // single picture.
      const spec = parseFileSpec(text)
      const items: ReadImage[] = []
      // One after another: the line to the server breaks when a folder of photos comes over it at once.
      for (const item of spec.items) {
        try {
          const { value: url, path } = await readFile(item.src)
          items.push({ ...item, url, path })
        } catch (error) {
          // The failed item keeps its place and label, so that the gallery can say which picture
          // is missing.
          items.push({ ...item, error: errorText(error) })
        }
      }
      return { ...spec, items }
    },
    [readFile],
  )
  // The placeholder stays until the last file is read, since the list is handed over as a whole.
  // The callback above keeps read the same function between renders as long as readFile is the
  // same.
  const { value, error } = useLoaded(code, read)
  if (error) return <BlockFallback code={code} language="json" reason={error} />
  return value ? <ImageGallery spec={value} images={value.items} /> : <BlockPlaceholder />
}

function ImageGallery({ spec, images }: { spec: FileSpec; images: ReadImage[] }) {
  const { t } = useTranslation()
  const [current, setCurrent] = useState(0)
  const [isOpen, setIsOpen] = useState(false)
  // Only pictures that were read become cards, with the loaded url in place of the file's src. So
  // current counts cards, not images: if the second of three files fails, index 1 is the third
  // file.
  const cards = images.flatMap(({ url, ...image }): (ImageCard & { path?: string })[] =>
    url ? [{ ...image, src: url }] : [],
  )
  // Undefined when no picture could be read. The pile and the full view are then left out, and the
  // error lines remain.
  const card = cards[current]
  // The block's title goes before the label of the current card, so without one the heading of the
  // full view changes from picture to picture.
  const title = spec.title ?? card?.label ?? t('preview.image')
  return (
    <figure className="rounded-lg bg-muted/50 py-2 shadow-thin">
      {spec.title && <figcaption className="px-3 text-sm font-medium">{spec.title}</figcaption>}
      {card && (
        <ImageCardStack
          items={cards}
          currentIndex={current}
          onIndexChange={setCurrent}
          onOpen={() => setIsOpen(true)}
        />
      )}
      {images.map(
        ({ src, label, error }) =>
          error && (
            <p key={src} className="flex gap-2 px-3 py-1 text-xs text-destructive-text">
              <ImageOff className="size-3.5 shrink-0" />
              <span className="min-w-0 wrap-anywhere">
                {label && `${label}: `}
                {error}
              </span>
            </p>
          ),
      )}
      {card && (
        <PreviewFrame
          isOpen={isOpen}
          onClose={() => setIsOpen(false)}
          title={title}
          subtitle={cards.length > 1 ? `${current + 1} / ${cards.length}` : undefined}
          filePath={card.path}
          className="overflow-hidden"
        >
          <ZoomableArea key={current}>
            <img
              src={card.src}
              alt={title}
              draggable={false}
              className="picture-paper max-h-full max-w-full p-4"
            />
          </ZoomableArea>
        </PreviewFrame>
      )}
    </figure>
  )
}
