import type { ImageProcessor } from './platform-services'

// Loaded with the first image: most runs of a server never meet one.
const loadSharp = async () => (await import('sharp')).default

export const headlessImageProcessor: ImageProcessor = {
  async getMetadata(bytes) {
    const sharp = await loadSharp()
    try {
      const { autoOrient, pages, orientation = 1 } = await sharp(bytes).metadata()
      const { width, height } = autoOrient
      return width && height ? { width, height, pages, ...(orientation > 1 && { isTurned: true }) } : null
    } catch {
      return null
    }
  },

  async process(input, { resize, fit = 'inside', format, quality = 90 } = {}) {
    const sharp = await loadSharp()
    // The encoded image loses the mark by which photos say how they are to be turned.
    let image = sharp(input).autoOrient()
    if (resize) image = image.resize({ ...resize, fit, withoutEnlargement: fit === 'inside' })
    return (format === 'jpeg' ? image.jpeg({ quality }) : image.png()).toBuffer()
  },
}
