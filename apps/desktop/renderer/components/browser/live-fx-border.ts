import type { CSSProperties } from 'react'

/** Around a page in which an agent is at work. */
export const BROWSER_LIVE_FX_BORDER = {
  width: '1.5px',
  style: 'solid',
  color: 'var(--accent)',
  insetShadows: [
    'inset 0 0 0 1px color-mix(in srgb, var(--accent) 45%, transparent)',
    'inset 0 0 20px color-mix(in srgb, var(--accent) 28%, transparent)',
  ],
} as const

/** For an element of the class `live-effect`. */
export function getLiveFxStyle(): CSSProperties {
  const { width, style, color, insetShadows } = BROWSER_LIVE_FX_BORDER
  return { border: `${width} ${style} ${color}`, '--live-effect': insetShadows.join() } as CSSProperties
}

const BOTTOM_CORNERS: Record<string, string> = { darwin: '16px', win32: '8px' }

/** Those of the system's own windows. */
export function getBrowserLiveFxCornerRadii(platform: string): CSSProperties {
  const bottom = BOTTOM_CORNERS[platform] ?? '6px'
  return {
    borderTopLeftRadius: '0px',
    borderTopRightRadius: '0px',
    borderBottomLeftRadius: bottom,
    borderBottomRightRadius: bottom,
  }
}
