import { isDarkColor } from '../../browser/color-luminance'

/**
 * Agents colour boxes for a white page, and a dark one writes in white: on such a box nobody could read it. What says the
 * colour of its text itself keeps it.
 */
export function nameReadably(svg: SVGElement): void {
  for (const box of svg.querySelectorAll('.node, .cluster')) {
    const shape = box.querySelector<SVGElement>(
      ':scope > [style*="fill:"], :scope > g:not(.label) [style*="fill:"]',
    )
    const label = box.querySelector('.label, .cluster-label')
    const fill = shape?.style.fill
    if (!fill || fill === 'transparent' || !label || /color:/.test(label.outerHTML)) continue
    const isDark = isDarkColor(fill)
    if (isDark === null) continue
    for (const text of label.querySelectorAll('text')) text.style.fill = isDark ? '#fff' : '#1c1d21'
  }
}
