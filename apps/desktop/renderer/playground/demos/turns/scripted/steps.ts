/*
 * Turns short descriptions of tool calls into complete activity items. The small builders each
 * return a step without id, type, status or time, and `completed` adds these for a whole list at
 * once. Steps for programs and sources also carry an icon, looked up by name or else drawn.
 */
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import sampleIcons from './sample-icons.json'

/**
 * Leaves out just the four fields that `completed` fills in, so a builder cannot set them.
 */
type Step = Omit<ActivityItem, 'id' | 'type' | 'status' | 'timestamp'>

const ICONS: Record<string, string> = sampleIcons

/** What no machine had an icon for gets a letter on a coloured tile. */
function getIcon(name: string): string {
  // The lookup is in lower case, so the keys of the JSON must be too.
  const icon = ICONS[name.toLowerCase()]
  if (icon) return icon
  // The same name gets the same hue each time: for `npm` the codes add up to 331, times 7 is 2317,
  // and the rest after 360 is 157.
  const hue = Array.from(name).reduce((sum, letter) => sum + letter.charCodeAt(0) * 7, 0) % 360
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><rect width="24" height="24" rx="5" fill="hsl(${hue} 55% 45%)"/><text x="12" y="17" font-family="sans-serif" font-size="14" font-weight="600" fill="white" text-anchor="middle">${name[0]}</text></svg>`
  // The percent signs of the colour would be read as escapes in the address if they were not
  // encoded.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

export const read = (path: string): Step => ({ toolName: 'Read', toolInput: { file_path: path } })

export const edit = (path: string, old_string = '...', new_string = '...'): Step => ({
  toolName: 'Edit',
  toolInput: { file_path: path, old_string, new_string },
})

export const write = (path: string, content: string): Step => ({
  toolName: 'Write',
  toolInput: { file_path: path, content },
})

export const run = (program: string, command: string, intent: string): Step => ({
  toolName: 'Bash',
  intent,
  toolInput: { command, description: intent },
  toolDisplayMeta: { displayName: program, category: 'native', iconDataUrl: getIcon(program) },
})

/**
 * The tool name joins the source in lower case with the tool, so `Sentry` and `sentry_get_issue`
 * give `mcp__sentry__sentry_get_issue`. Intent and display name are also put among the inputs,
 * after the arguments, and so win over equal keys there.
 */
export const ask = (
  source: string,
  tool: string,
  displayName: string,
  intent: string,
  args: Record<string, unknown>,
): Step => ({
  toolName: `mcp__${source.toLowerCase()}__${tool}`,
  displayName,
  intent,
  toolInput: { ...args, _intent: intent, _displayName: displayName },
  toolDisplayMeta: { displayName: source, category: 'source', iconDataUrl: getIcon(source) },
})

/** Each step with how many seconds ago it was. */
export function completed(prefix: string, steps: [secondsAgo: number, step: Step][]): ActivityItem[] {
  // Read once for the list, so the gaps between the steps are exactly those given.
  const now = Date.now()
  return steps.map(([secondsAgo, step], i) => ({
    id: `${prefix}-${i + 1}`,
    type: 'tool',
    status: 'completed',
    timestamp: now - secondsAgo * 1000,
    ...step,
  }))
}
