import { errorText } from '@lumet/core/error-text'
import { detectExtensionFromMagic } from '@lumet/shared/tool-results/binary-content'
import { IMAGE_LIMITS, validateImageForDadud } from '@lumet/shared/utils/image-limits'
import type { PlatformServices } from '../../runtime/platform-services'
import { inspectImageBuffer, resizeImageForAPI, type ImageSize } from '../images/image-utilities'

export interface FittedImage {
  bytes: Buffer
  /** Of the new encoding: a model refuses an image whose type doesn't match its data. */
  mimeType: string
}

type Host = Pick<PlatformServices, 'imageProcessor' | 'logger'>

/** What models take, by the ending that an image's bytes speak for. For the sake of any other they refuse the whole chat. */
const MODEL_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
}

const { MAX_SIZE, MAX_DIMENSION, JPEG_QUALITY_HIGH, JPEG_QUALITY_FALLBACK } = IMAGE_LIMITS
const inMegabytes = (size: number) => (size / 1024 / 1024).toFixed(1)

/** A copy of an image that is too large for the agent, or of no format that it takes; nothing when it can stay as it is. */
export async function fitImage(
  bytes: Buffer,
  mimeType: string,
  host: Host,
): Promise<FittedImage | undefined> {
  const inspection = await inspectImageBuffer(bytes, host.imageProcessor)
  if (inspection.status === 'processor_unavailable') {
    host.logger.warn('Image processing unavailable while validating attachment:', inspection.error)
    if (bytes.length <= MAX_SIZE) return undefined
    throw new Error(
      'Image processing is unavailable, so oversized images cannot be validated or resized automatically. Please attach a smaller image.',
    )
  }
  if (inspection.status === 'invalid_image') {
    throw new Error(inspection.error?.message ?? 'Invalid or unsupported image file')
  }

  const { width, height } = inspection
  const isPhoto = mimeType === 'image/jpeg'
  const check = validateImageForDadud(bytes.length, width, height)
  if (check.errorCode === 'size_exceeded') return compress(bytes, isPhoto)
  const smaller =
    check.errorCode === 'dimension_exceeded' ? fitToLargestEdge({ width, height }) : check.suggestedSize
  // Models see a photo as it lies in its file.
  const { isTurned } = (await host.imageProcessor.getMetadata(bytes)) ?? {}
  if (!smaller && !isTurned && MODEL_TYPES[detectExtensionFromMagic(bytes)] === mimeType) return undefined
  const target = smaller ?? { width, height }
  host.logger.info(`Resizing image ${width}x${height} to ${target.width}x${target.height}`)
  try {
    return await resizeTo(bytes, target, isPhoto, host)
  } catch (error) {
    host.logger.error('Image resize failed:', error)
    // Of phones' photos, some show their size and can't be decoded.
    if (!MODEL_TYPES[detectExtensionFromMagic(bytes)])
      throw new Error('This image format cannot be read. Please save it as JPEG or PNG')
    throw new Error(
      `Image too large (${width}x${height}) and automatic resize failed: ${errorText(error)}. Please manually resize it before attaching.`,
    )
  }
}

async function compress(bytes: Buffer, isPhoto: boolean): Promise<FittedImage> {
  const resized = await resizeImageForAPI(bytes, { isPhoto })
  if (resized) return { bytes: resized.buffer, mimeType: `image/${resized.format}` }
  throw new Error(
    `Image too large (${inMegabytes(bytes.length)}MB) and could not be compressed enough. Please use a smaller image.`,
  )
}

function fitToLargestEdge({ width, height }: ImageSize): ImageSize {
  const scale = Math.min(MAX_DIMENSION / width, MAX_DIMENSION / height)
  return { width: Math.floor(width * scale) || 1, height: Math.floor(height * scale) || 1 }
}

async function resizeTo(
  bytes: Buffer,
  resize: ImageSize,
  isPhoto: boolean,
  { imageProcessor }: Host,
): Promise<FittedImage> {
  const encode = async (format: 'jpeg' | 'png', quality?: number): Promise<FittedImage> => ({
    bytes: await imageProcessor.process(bytes, { resize, fit: 'fill', format, quality }),
    mimeType: `image/${format}`,
  })
  const first = await encode(isPhoto ? 'jpeg' : 'png', JPEG_QUALITY_HIGH)
  if (first.bytes.length <= MAX_SIZE) return first
  const second = await encode('jpeg', JPEG_QUALITY_FALLBACK)
  if (second.bytes.length <= MAX_SIZE) return second
  throw new Error(
    `Image still too large after resize (${inMegabytes(second.bytes.length)}MB). Please use a smaller image.`,
  )
}
