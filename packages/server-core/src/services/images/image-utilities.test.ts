/*
 * Tests the image helpers with real encoding by sharp, on pictures made in memory.
 * `inspectImageBuffer` is given its processor, while the other helpers share the one set before
 * all tests. Sizes, the chosen format and the byte limit are checked, and also what comes back for
 * bytes that are no image.
 */
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { headlessImageProcessor } from '../../runtime/headless-images'
import {
  getImageSize,
  inspectImageBuffer,
  resizeIconBuffer,
  resizeImageForAPI,
  setImageProcessor,
} from './image-utilities'

const image = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()

/** Noise is what no encoder makes small. */
const noise = (width: number, height: number) =>
  sharp({
    create: {
      width,
      height,
      channels: 3,
      background: 'white',
      noise: { type: 'gaussian', mean: 128, sigma: 60 },
    },
  })
    .png()
    .toBuffer()

// Without this, `resizeImageForAPI` would throw, while the size and icon helpers would quietly
// give null and undefined.
beforeAll(() => setImageProcessor(headlessImageProcessor))

test('an image, other bytes and a missing library are told apart', async () => {
  expect(await inspectImageBuffer(await image(30, 20), headlessImageProcessor)).toEqual({
    status: 'ok',
    width: 30,
    height: 20,
  })
  const text = Buffer.from('no image')
  expect(await inspectImageBuffer(text, headlessImageProcessor)).toMatchObject({
    status: 'invalid_image',
    error: expect.any(Error) as Error,
  })
  // The wording matters: the error counts as a missing library only when it names sharp and says
  // that a package or module can't be found or loaded.
  const missing = () => Promise.reject(new Error("Cannot find package 'sharp' imported from server.mjs"))
  expect(await inspectImageBuffer(text, { getMetadata: missing, process: missing })).toMatchObject({
    status: 'processor_unavailable',
  })
})

test('large images shrink to the preferred edge, in the format that suits them', async () => {
  // The longer edge goes from 4000 to 1568, a scale of 0.392, which turns 3000 into 1176.
  const large = await image(4000, 3000)
  expect(await resizeImageForAPI(large, { isPhoto: true })).toMatchObject({
    width: 1568,
    height: 1176,
    format: 'jpeg',
  })
  // Not marked as a photo, so PNG is tried first; the image is small enough to keep its size.
  const kept = await resizeImageForAPI(await image(500, 400))
  expect(kept).toMatchObject({ width: 500, height: 400, format: 'png' })
  expect(await getImageSize(kept!.buffer)).toEqual({ width: 500, height: 400 })
  // The short edge would be 2 × 1568 / 9000, about 0.35, and round to 0; it is held at 1.
  expect(await resizeImageForAPI(await image(9000, 2))).toMatchObject({ width: 1568, height: 1 })
})

test('what stays too large as PNG becomes a JPEG, and nothing when that is too large as well', async () => {
  const bytes = await noise(300, 300)
  // The PNG attempt has to exceed this limit for the loop to go on to JPEG, hence the noise.
  const asJpeg = await resizeImageForAPI(bytes, { maxSizeBytes: bytes.length - 1 })
  expect(asJpeg?.format).toBe('jpeg')
  expect(asJpeg!.buffer.length).toBeLessThan(bytes.length)
  // Here the PNG and both JPEG qualities are over the limit, so no attempt is left.
  expect(await resizeImageForAPI(bytes, { maxSizeBytes: 1000 })).toBeNull()
  expect(await resizeImageForAPI(Buffer.from('no image'))).toBeNull()
})

test('icons shrink to a square box and never grow', async () => {
  const sizeOf = async (bytes: Buffer) => getImageSize((await resizeIconBuffer(bytes, 32))!)
  // The longer edge decides: 64 becomes 32, and 48 is halved along with it.
  expect(await sizeOf(await image(64, 48))).toEqual({ width: 32, height: 24 })
  expect(await sizeOf(await image(16, 16))).toEqual({ width: 16, height: 16 })
  expect(await resizeIconBuffer(Buffer.from('no image'), 32)).toBeUndefined()
})
