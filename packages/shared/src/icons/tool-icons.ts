import { join } from 'node:path'
import type * as z from 'zod'
import { ToolIconEntrySchema } from '../config/validation/validate-tool-icons'
import { readJsonFileSync } from '../utils/json-files'
import { extractCommandNames } from './command-names'
import { encodeIconToDataUrl } from './icon-data-url'

export type ToolIconEntry = z.infer<typeof ToolIconEntrySchema>

export interface ResolvedToolIcon {
  id: string
  displayName: string
  iconDataUrl: string
}

/** The tool that a shell command runs, as the user's `tool-icons.json` names and pictures it. */
export function resolveToolIcon(commandLine: string, toolIconsDir: string): ResolvedToolIcon | undefined {
  const tools = loadToolIconConfig(toolIconsDir)
  for (const name of extractCommandNames(commandLine)) {
    const tool = tools.find(({ commands }) => commands.includes(name))
    const iconDataUrl = tool && encodeIconToDataUrl(join(toolIconsDir, tool.icon))
    if (iconDataUrl) return { id: tool.id, displayName: tool.displayName, iconDataUrl }
  }
  return undefined
}

/** An entry that is wrong doesn't take the others with it. */
export function loadToolIconConfig(toolIconsDir: string): ToolIconEntry[] {
  try {
    const config = readJsonFileSync(join(toolIconsDir, 'tool-icons.json')) as { tools: unknown[] }
    return config.tools.flatMap((tool) => ToolIconEntrySchema.safeParse(tool).data ?? [])
  } catch {
    return []
  }
}
