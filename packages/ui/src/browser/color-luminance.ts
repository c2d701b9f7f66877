/** From 0 for black to 1 for white, as bright as the eye finds it; null for what is no colour. */
function getThemeLuminance(color: string): number | null {
  const probe = document.createElement('canvas')
  probe.width = probe.height = 1
  const context = probe.getContext('2d', { willReadFrequently: true })
  if (!context || !CSS.supports('color', color)) return null
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
  return (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255
}

const DARK_BELOW = 0.42

/** Whether light text is to stand on it. */
export function isDarkColor(color: string): boolean | null {
  const luminance = getThemeLuminance(color)
  return luminance === null ? null : luminance < DARK_BELOW
}
