const COLORS = /(?<![-\w])(?:fill|stroke|stop-color|flood-color|color)\s*[:=]\s*["']?\s*([^"';>\s}]+)/gi
const NO_COLOR = ['currentcolor', 'none', 'inherit', 'transparent']

/** Whether it can be drawn as a mask, and so take any colour. */
export function hasOneColor(svg: string): boolean {
  const colors = Array.from(svg.matchAll(COLORS), ([, color]) => color!.toLowerCase())
  return colors.every((color) => NO_COLOR.includes(color)) && !/<image/i.test(svg)
}

/**
 * A drawing as an image, in which it can run nothing and reach nothing of the page. There it has no text colour
 * around it, and would be drawn in black.
 */
export function svgToImageUrl(svg: string, textColor?: string): string {
  return `data:image/svg+xml,${encodeURIComponent(textColor ? themeSvgContent(svg, textColor) : svg)}`
}

function themeSvgContent(svg: string, color: string): string {
  return svg
    .replace(/currentColor/gi, color)
    .replace(/<svg\b(?![^>]*\bfill\s*=)[^>]*?(?=\/?>)/i, (tag) => `${tag} fill="${color}"`)
}
