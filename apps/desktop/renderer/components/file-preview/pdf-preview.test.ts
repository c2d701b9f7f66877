/*
 * Opens the PDF overlay of the gallery in a browser and counts the dark pixels of its first page.
 */
import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

test('a PDF shows its Chinese text', async () => {
  const { page } = await openGalleryPage({ entry: 'pdf-overlay' })
  const countDark = () =>
    page.getByRole('img', { name: '1' }).evaluate((canvas) => {
      const { width, height } = canvas as HTMLCanvasElement
      const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, width, height)
      // Each fourth byte from 0 is a pixel's red. Alpha must be 255, since an empty canvas is
      // transparent black and would count as dark.
      return data.filter((value, i) => i % 4 === 0 && value < 100 && data[i + 3] === 255).length
    })
  // Polled, as the page is drawn only some time after the overlay opens.
  await expect.poll(countDark).toBeGreaterThan(200)
})
