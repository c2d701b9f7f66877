import mermaid from 'mermaid'
import { readPageColors } from '../../lib/page-colors'
import { loadsPictures } from './diagram-loads'
import { nameReadably } from './diagram-names'
import { keepGreaterSigns } from './greater-signs'
import { getSeriesColors } from './series-colors'

const ALWAYS_SECURE = [
  'secure',
  'securityLevel',
  'startOnLoad',
  'maxTextSize',
  'suppressErrorRendering',
  'maxEdges',
]

let lastNumber = 0

/** One after another: the library's settings hold for all of its drawings. */
let drawing: Promise<unknown> = Promise.resolve()

export function drawDiagram(code: string, isDark: boolean, signal: AbortSignal): Promise<SVGElement> {
  const drawn = drawing.then(() => {
    // Its chat may have been left, with many more that wait.
    signal.throwIfAborted()
    return draw(code, isDark)
  })
  drawing = drawn.catch(() => {})
  return drawn
}

async function draw(code: string, isDark: boolean): Promise<SVGElement> {
  if (loadsPictures(code)) throw new Error('It would load a picture')
  const { text, background, muted, border, mutedText } = readPageColors()
  const colors = getSeriesColors(isDark)
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    // What a diagram must not set for itself: with the last three it could load pictures.
    secure: [...ALWAYS_SECURE, 'themeCSS', 'fontFamily', 'altFontFamily'],
    suppressErrorRendering: true,
    htmlLabels: false,
    layout: 'dagre',
    theme: 'base',
    fontFamily: getComputedStyle(document.body).fontFamily,
    // Lines must not show through their labels, and the shadows of some kinds are light in a dark page.
    themeCSS: `.edgeLabel rect { opacity: 1 } * { filter: none !important }
      .lineWrapper line { stroke: ${mutedText} !important }`,
    themeVariables: {
      darkMode: isDark,
      fontSize: '14px',
      background,
      primaryColor: muted,
      primaryTextColor: text,
      primaryBorderColor: border,
      lineColor: mutedText,
      textColor: text,
      edgeLabelBackground: background,
      // Else all slices are shades of the boxes' grey, and in a dark page the branches of a mind map black.
      ...Object.fromEntries(
        Array.from({ length: 12 }, (_, i) => {
          const color = colors[i % colors.length]
          return [
            [`pie${i + 1}`, color],
            [`cScale${i}`, color],
            [`cScaleLabel${i}`, background],
          ]
        }).flat(),
      ),
      git0: colors[0],
      gitBranchLabel0: background,
      pieStrokeColor: background,
      xyChart: { plotColorPalette: colors.join() },
    },
  })
  // Texts are measured in the page, but out of sight.
  const room = document.createElement('div')
  room.style.cssText = 'position: fixed; left: -9999px; width: 900px; visibility: hidden'
  document.body.append(room)
  try {
    const { svg } = await mermaid.render(`diagram-${++lastNumber}`, keepGreaterSigns(code), room)
    return readDrawing(svg)
  } finally {
    room.remove()
  }
}

/** Taken over as elements, without anything that could run or lead out of the page. */
function readDrawing(svg: string): SVGElement {
  const root = new DOMParser().parseFromString(svg, 'text/html').querySelector('svg')
  if (!root) throw new Error('Nothing was drawn')
  for (const element of root.querySelectorAll('script, iframe, object, embed, image')) element.remove()
  for (const element of [root, ...root.querySelectorAll('*')]) {
    for (const { name, value } of [...element.attributes]) {
      const leadsOut = name.endsWith('href') && !value.startsWith('#')
      if (name.startsWith('on') || leadsOut) element.removeAttribute(name)
    }
  }
  nameReadably(root)
  return document.importNode(root, true)
}
