import type { PlatformServices } from '../../runtime/platform-services'

const SIZE = 200

/** A small PNG of an image, given as path or bytes; nothing for whatever is no image. */
export async function createThumbnail(
  { imageProcessor, logger }: Pick<PlatformServices, 'imageProcessor' | 'logger'>,
  input: string | Uint8Array,
): Promise<Buffer | undefined> {
  try {
    return await imageProcessor.process(input, { resize: { width: SIZE, height: SIZE } })
  } catch (error) {
    logger.info('Thumbnail generation failed (using fallback):', error)
    return undefined
  }
}
