/*
 * Checks the app's tool icon list, which maps commands to tools and their icon files.
 * validateToolIconsContent judges the text alone: the schema, then repeated ids, commands claimed
 * more than once and icon extensions. validateToolIcons reads the file and adds a look into its
 * folder for the icons named. Repeated ids are errors, while the findings on commands, extensions
 * and absent files are warnings.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { safeJsonParse } from '../../utils/json-files'
import { getConfigDir } from '../user-folder'
import { checkFile, checkJsonText, findRepeats } from './check-file'
import { errorIssue, mergeResults, resultOfIssues, warningIssue } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

const FILE = 'tool-icons/tool-icons.json'
const ICON_EXTENSIONS = ['.png', '.ico', '.svg', '.jpg', '.jpeg']

export const ToolIconEntrySchema = z.object({
  id: z
    .string()
    .min(1, 'Tool ID is required')
    .regex(/^[a-z0-9-]+$/, 'ID must be lowercase alphanumeric with hyphens (e.g., "my-tool")'),
  displayName: z.string().min(1, 'Display name is required'),
  icon: z.string().min(1, 'Icon filename is required'),
  commands: z.array(z.string().min(1)).min(1, 'At least one command is required'),
})

const ToolIconsConfigSchema = z.object({
  version: z.int().min(1, 'Version must be a positive integer'),
  tools: z.array(ToolIconEntrySchema),
})

type ToolIconsConfig = z.infer<typeof ToolIconsConfigSchema>

export function validateToolIconsContent(text: string): ValidationResult {
  return checkJsonText(text, FILE, ToolIconsConfigSchema, ({ tools }) => [
    ...repeatedIdIssues(tools),
    ...sharedCommandIssues(tools),
    ...extensionIssues(tools),
  ])
}

export function validateToolIcons(): ValidationResult {
  const folder = join(getConfigDir(), 'tool-icons')
  // Both checks get the same text. The second parses it for itself, so its warnings don't depend
  // on the schema being met.
  return checkFile(
    join(folder, 'tool-icons.json'),
    FILE,
    warningIssue(FILE, '', 'Tool icons config does not exist (using defaults)'),
    (text) => mergeResults([validateToolIconsContent(text), resultOfIssues(missingIconIssues(text, folder))]),
  )
}

function repeatedIdIssues(tools: ToolIconsConfig['tools']): ValidationIssue[] {
  return findRepeats(tools, (tool) => tool.id).map(({ id }) =>
    errorIssue(FILE, `tools[id=${id}]`, `Duplicate tool ID '${id}'`, 'Each tool must have a unique ID'),
  )
}

function sharedCommandIssues(tools: ToolIconsConfig['tools']): ValidationIssue[] {
  // Maps each command to the first tool that lists it. If tools a, b and c all list 'git', b and c
  // each get a warning that names a.
  const owners = new Map<string, string>()
  const issues: ValidationIssue[] = []
  for (const tool of tools) {
    for (const command of tool.commands) {
      const owner = owners.get(command)
      // The first owner is never replaced, so later warnings keep pointing at the same tool. A
      // command listed twice within one tool is reported as well, with that tool as owner.
      if (owner === undefined) {
        owners.set(command, tool.id)
        continue
      }
      issues.push(
        warningIssue(
          FILE,
          `tools[id=${tool.id}].commands`,
          `Command '${command}' is also mapped by tool '${owner}'`,
          'Commands should be unique across tools for unambiguous icon resolution',
        ),
      )
    }
  }
  return issues
}

function extensionIssues(tools: ToolIconsConfig['tools']): ValidationIssue[] {
  return tools.flatMap(({ id, icon }) => {
    const dot = icon.lastIndexOf('.')
    // 'logo.PNG' gives '.png' and passes, as case is ignored. A name without a dot gives an empty
    // extension, which isn't in the list.
    const extension = dot < 0 ? '' : icon.slice(dot).toLowerCase()
    if (ICON_EXTENSIONS.includes(extension)) return []
    // flatMap takes a single issue as well as an array, so it needs no wrapping.
    return warningIssue(
      FILE,
      `tools[id=${id}].icon`,
      `Icon '${icon}' has unrecognized extension '${extension}'`,
      'Supported formats: .png, .ico, .svg, .jpg',
    )
  })
}

/** Looks at whatever can be read of the list, so that a faulty file still shows which icons it lacks. */
function missingIconIssues(text: string, folder: string): ValidationIssue[] {
  let tools: unknown
  try {
    // Typed as unknown because no schema has been applied: the list, its entries and their fields
    // are each tested before use. Text that can't be parsed gives no icon warnings, and its
    // verdict is left to validateToolIconsContent.
    tools = (safeJsonParse(text) as { tools?: unknown } | null)?.tools
  } catch {
    return []
  }
  if (!Array.isArray(tools)) return []
  return tools.flatMap((tool: { id?: unknown; icon?: unknown } | null) => {
    const icon = tool?.icon
    // Entries that are null or lack a usable icon name are passed over, since there is no file to
    // look for.
    if (typeof icon !== 'string' || icon === '' || existsSync(join(folder, icon))) return []
    // The id may be missing or of another type at this point, so it is turned into text: an entry
    // without one shows as `tools[id=undefined].icon`.
    return warningIssue(
      `tool-icons/${icon}`,
      `tools[id=${String(tool?.id)}].icon`,
      `Icon file '${icon}' not found in tool-icons directory`,
      `Place '${icon}' in ~/.lumet-dadud/tool-icons/`,
    )
  })
}
