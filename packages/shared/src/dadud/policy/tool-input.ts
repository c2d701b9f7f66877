import { existsSync } from 'node:fs'
import { join } from 'node:path'
import {
  AGENTS_PLUGIN_NAME,
  isFolderName,
  listSkillsDirs,
  PROJECT_DADUD_SKILLS_DIR,
} from '../../skills/skill-folders'
import { expandPath } from '../../utils/paths'
import type { ToolInput } from './plan-mode-gate'

// Brings the arguments that a model gives into the form that a tool takes. None changes the record that it is given.

export interface PreparedInput {
  modified: boolean
  input: ToolInput
}

const FILE_PATH_TOOLS = ['Read', 'Write', 'Edit', 'MultiEdit', 'Glob', 'Grep', 'NotebookEdit']
const PATH_FIELDS = ['file_path', 'notebook_path', 'path']

/** No tool but a shell knows what `~` means. */
export function expandToolPaths(toolName: string, input: ToolInput): PreparedInput {
  const paths = FILE_PATH_TOOLS.includes(toolName) ? PATH_FIELDS : []
  const expanded = { ...input }
  for (const field of paths) {
    const path = input[field]
    if (typeof path === 'string' && path.startsWith('~')) expanded[field] = expandPath(path)
  }
  return prepared(
    input,
    paths.some((field) => expanded[field] !== input[field]),
    expanded,
  )
}

/** What the model says of a call for people to read. */
export function stripToolMetadata(input: ToolInput): PreparedInput {
  const { _intent, _displayName, ...rest } = input
  return prepared(input, '_intent' in input || '_displayName' in input, rest)
}

export interface SkillPlace {
  workspaceSlug: string
  workspaceRoot: string
  workingDirectory?: string
}

/** Names a skill as one of its workspace, or of the `.agents` folder in the project or the user's home. */
export function qualifySkillName(input: ToolInput, place: SkillPlace): PreparedInput {
  const slug = typeof input.skill === 'string' ? input.skill.split(':').at(-1) : undefined
  const skill = slug && resolveSkillPlugin(slug, place)
  return prepared(input, !!skill && skill !== input.skill, { ...input, skill })
}

export function resolveSkillPlugin(
  slug: string,
  { workspaceSlug, workspaceRoot, workingDirectory }: SkillPlace,
): string {
  const found = listSkillsDirs(workspaceRoot, workingDirectory)
    .filter(({ dir, source }) => source === 'workspace' || dir.endsWith(PROJECT_DADUD_SKILLS_DIR))
    .find(({ dir }) => isFolderName(slug) && existsSync(join(dir, slug, 'SKILL.md')))
  return `${found && found.source !== 'workspace' ? AGENTS_PLUGIN_NAME : workspaceSlug}:${slug}`
}

function prepared(input: ToolInput, modified: boolean, changed: ToolInput): PreparedInput {
  return { modified, input: modified ? changed : input }
}
