const NAMES = {
  text: '--foreground',
  mutedText: '--muted-foreground',
  background: '--background',
  muted: '--muted',
  border: '--border-strong',
  accent: '--accent',
} as const

export type PageColors = Record<keyof typeof NAMES, string>

/** The page's colours as libraries know them that draw by themselves: `#rrggbb`, on the page's background. */
export function readPageColors(): PageColors {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 1
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const paint = (name: string) => {
    // A variable that mixes others is only worked out where it is used.
    const probe = document.createElement('span')
    probe.style.color = `var(${name})`
    document.body.append(probe)
    context.fillStyle = getComputedStyle(probe).color
    probe.remove()
    context.fillRect(0, 0, 1, 1)
  }
  const entries = Object.entries(NAMES).map(([key, name]) => {
    paint('--background')
    paint(name)
    const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
    return [key, `#${[red, green, blue].map((part) => part.toString(16).padStart(2, '0')).join('')}`]
  })
  return Object.fromEntries(entries) as PageColors
}
