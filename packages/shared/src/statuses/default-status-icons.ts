const svg = (attributes: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24" ${attributes}>${content}</svg>\n`

const outline = (content: string) =>
  svg(
    'fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"',
    content,
  )

const disc = (mark: string) =>
  svg(
    'fill="none"',
    '<circle cx="12" cy="12" r="10" fill="currentColor"/>' +
      `<path d="${mark}" stroke="white" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"/>`,
  )

const RING = '<circle cx="12" cy="12" r="9"/>'

/** Drawn in `currentColor`, so that they take the colour of their status. */
export const DEFAULT_ICON_SVGS: Record<string, string> = {
  backlog: outline('<circle cx="12" cy="12" r="9" stroke-dasharray="6 5"/>'),
  todo: outline(RING),
  // No default status, but the id of the one that a user calls "In Progress".
  'in-progress': outline(`${RING}<path d="M12 3a9 9 0 0 0 0 18z" fill="currentColor" stroke="none"/>`),
  'needs-review': outline(`${RING}<circle cx="12" cy="12" r="3" fill="currentColor" stroke="none"/>`),
  done: disc('M8 12l3 3 5-5'),
  cancelled: disc('M9 9l6 6M15 9l-6 6'),
}

export function getDefaultIconSvg(statusId: string): string | undefined {
  return Object.hasOwn(DEFAULT_ICON_SVGS, statusId) ? DEFAULT_ICON_SVGS[statusId] : undefined
}
