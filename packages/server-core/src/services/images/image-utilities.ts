import { IMAGE_LIMITS } from '@lumet/shared/utils/image-limits'
import type { ImageProcessOptions, ImageProcessor } from '../../runtime/platform-services'

export interface ImageSize {
  width: number
  height: number
}

export type ImageInspection =
  | ({ status: 'ok' } & ImageSize)
  | { status: 'invalid_image'; error?: Error }
  | { status: 'processor_unavailable'; error: Error }

export interface ResizedImage extends ImageSize {
  buffer: Buffer
  format: 'jpeg' | 'png'
}

let imageProcessor: ImageProcessor | undefined

/** Called by the host before it takes requests. */
export function setImageProcessor(processor: ImageProcessor): void {
  imageProcessor = processor
}

export async function inspectImageBuffer(
  bytes: Uint8Array,
  processor: ImageProcessor,
): Promise<ImageInspection> {
  try {
    const size = await processor.getMetadata(bytes)
    if (isSize(size)) return { status: 'ok', width: size.width, height: size.height }
  } catch (error) {
    if (isImageProcessorUnavailableError(error)) return { status: 'processor_unavailable', error }
  }
  // Some formats tell their size only once they are decoded.
  try {
    const size = await processor.getMetadata(await processor.process(bytes))
    return isSize(size)
      ? { status: 'ok', width: size.width, height: size.height }
      : { status: 'invalid_image' }
  } catch (error) {
    if (isImageProcessorUnavailableError(error)) return { status: 'processor_unavailable', error }
    return { status: 'invalid_image', error: error instanceof Error ? error : new Error(String(error)) }
  }
}

/** Whether no image at all can be worked on, for want of the library. */
function isImageProcessorUnavailableError(error: unknown): error is Error {
  return (
    error instanceof Error &&
    /sharp/i.test(error.message) &&
    /cannot find (package|module)|could not load/i.test(error.message)
  )
}

/**
 * An image that the agent takes; null when the bytes are no image or can't be made small enough. Fails when the image
 * can't be encoded.
 */
export async function resizeImageForAPI(
  bytes: Uint8Array,
  {
    maxSizeBytes = IMAGE_LIMITS.MAX_SIZE,
    isPhoto = false,
  }: { maxSizeBytes?: number; isPhoto?: boolean } = {},
): Promise<ResizedImage | null> {
  const processor = requireImageProcessor()
  const size = await getImageSize(bytes)
  if (!size) return null
  const planned = fitToOptimalEdge(size)
  const isSmaller = planned.width !== size.width || planned.height !== size.height
  const resize = isSmaller ? planned : undefined

  const { JPEG_QUALITY_HIGH, JPEG_QUALITY_FALLBACK } = IMAGE_LIMITS
  const attempts: (ImageProcessOptions & Pick<ResizedImage, 'format'>)[] = [
    { format: 'jpeg', quality: JPEG_QUALITY_HIGH, resize },
    { format: 'jpeg', quality: JPEG_QUALITY_FALLBACK, resize },
  ]
  if (!isPhoto) attempts.unshift({ format: 'png', resize })
  for (const options of attempts) {
    const buffer = await processor.process(bytes, { ...options, fit: 'fill' })
    if (buffer.length <= maxSizeBytes) return { buffer, ...planned, format: options.format }
  }
  return null
}

/** Null for whatever is no image. */
export async function getImageSize(bytes: Uint8Array): Promise<ImageSize | null> {
  try {
    return (await imageProcessor?.getMetadata(bytes)) ?? null
  } catch {
    return null
  }
}

/** A PNG that fits in a square; nothing for whatever is no image. */
export async function resizeIconBuffer(bytes: Uint8Array, targetSize: number): Promise<Buffer | undefined> {
  try {
    const resize = { width: targetSize, height: targetSize }
    return await imageProcessor?.process(bytes, { resize, fit: 'inside' })
  } catch {
    return undefined
  }
}

function requireImageProcessor(): ImageProcessor {
  if (!imageProcessor) throw new Error('setImageProcessor() must be called before images are resized')
  return imageProcessor
}

function fitToOptimalEdge({ width, height }: ImageSize): ImageSize {
  const scale = Math.min(1, IMAGE_LIMITS.OPTIMAL_EDGE / Math.max(width, height))
  // The shorter edge of a long strip must not vanish.
  const scaled = (edge: number) => Math.max(1, Math.round(edge * scale))
  return { width: scaled(width), height: scaled(height) }
}

function isSize(size: ImageSize | null): size is ImageSize {
  return !!size?.width && !!size.height
}
