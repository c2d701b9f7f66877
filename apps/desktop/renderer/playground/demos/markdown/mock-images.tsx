/*
 * Draws a few landscapes as SVG data URLs, files them under paths, and answers the file reads of
 * the platform provider from that table. Blocks rendered inside the wrapper can thus load a
 * picture by its path without a disk.
 */
import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import type { ReactNode } from 'react'
import { PaddedWrapper } from '../PaddedWrapper'

/** A landscape of two colours. */
function draw(sky: string, ground: string, width: number, height: number): string {
  const [w, h] = [width, height]
  // Everything is placed as a share of the size, so the scene fits any format: at 1200 by 900 the
  // circle sits at 864, 252 with a radius of 81. The radius follows the shorter side.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}"><rect width="${w}" height="${h}" fill="${sky}"/><circle cx="${w * 0.72}" cy="${h * 0.28}" r="${Math.min(w, h) * 0.09}" fill="white" fill-opacity=".85"/><path d="M0 ${h * 0.7} L${w * 0.3} ${h * 0.42} L${w * 0.55} ${h * 0.66} L${w * 0.78} ${h * 0.5} L${w} ${h * 0.7} V${h} H0 Z" fill="${ground}"/></svg>`
  // The markup holds quotes, spaces and angle brackets, which have to be escaped inside a URL.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

export const MOCK_IMAGE_DATA: Record<string, string> = {
  '/mock/images/gallery-1.png': draw('lightsteelblue', 'steelblue', 1200, 900),
  '/mock/images/gallery-2.png': draw('palegreen', 'seagreen', 900, 1200),
  '/mock/images/gallery-3.png': draw('sandybrown', 'saddlebrown', 1400, 900),
  '/mock/images/gallery-4.png': draw('slategray', 'darkslategray', 1200, 900),
  '/mock/images/gallery-5.png': draw('thistle', 'mediumpurple', 1200, 900),
}
const READ_MS = 120

/** Reads as a disk would, which takes its time. */
const actions = {
  // The lookup comes after the wait, so an unknown path also fails only after 120 ms, as a
  // rejected promise.
  onReadFileDataUrl: async (path: string) => {
    await new Promise((resolve) => setTimeout(resolve, READ_MS))
    const image = MOCK_IMAGE_DATA[path]
    if (!image) throw new Error(`Mock image not found for: ${path}`)
    return image
  },
  // Gives the same page for every path, without a delay.
  onReadFile: async () => '<h1 style="font-family: sans-serif; color: teal">Invoice 42</h1>',
}

export const MarkdownImageBlockWrapper = ({ children }: { children: ReactNode }) => (
  <PlatformProvider actions={actions}>
    <PaddedWrapper>{children}</PaddedWrapper>
  </PlatformProvider>
)
