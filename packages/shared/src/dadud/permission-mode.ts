export const PERMISSION_MODE_ORDER = ['allow-all', 'safe', 'ask', 'auto-edit'] as const
export type PermissionMode = (typeof PERMISSION_MODE_ORDER)[number]

/** A mode's name for the agent, and its name for people. */
export const PERMISSION_MODE_NAMES: Record<PermissionMode, { canonical: string; display: string }> = {
  'allow-all': { canonical: 'execute', display: 'YOLO' },
  safe: { canonical: 'explore', display: 'Plan mode' },
  ask: { canonical: 'ask', display: 'Ask before edits' },
  'auto-edit': { canonical: 'auto-edit', display: 'Edit automatically' },
}

const { safe, ask, 'auto-edit': autoEdit, 'allow-all': allowAll } = PERMISSION_MODE_NAMES

/** What the user reads of the mode that now holds. */
export const PERMISSION_MODE_MESSAGES: Record<PermissionMode, string> = {
  safe: `${safe.display} active. Plan-first workflow enabled.`,
  ask: `${ask.display} mode active. Prompts before edits and dangerous operations.`,
  'auto-edit': `${autoEdit.display} mode active. File edits are automatic; other risky operations may prompt.`,
  'allow-all': `${allowAll.display} mode active. All operations permitted.`,
}

/** What the agent is told when the user has chosen the mode. */
export const PERMISSION_MODE_PROMPTS: Record<PermissionMode, string> = {
  safe: `The user has switched to ${safe.display}. You can read files, search, and explore the codebase, but write operations (Bash, Write, Edit, API calls) are blocked until a plan is accepted or the mode changes.`,
  ask: `The user has switched to ${ask.display} mode. Most operations are allowed, but edits and dangerous commands will prompt for user approval.`,
  'auto-edit': `The user has switched to ${autoEdit.display} mode. File edits can be applied without prompting, but other risky operations may still ask for user approval.`,
  'allow-all': `The user has switched to ${allowAll.display} mode. All operations are permitted without prompts. Use with care.`,
}

const MODE_BY_NAME: Record<string, PermissionMode> = {
  safe: 'safe',
  explore: 'safe',
  plan: 'safe',
  'plan-mode': 'safe',
  'plan mode': 'safe',
  'allow-all': 'allow-all',
  execute: 'allow-all',
  yolo: 'allow-all',
  ask: 'ask',
  default: 'ask',
  'ask-to-edit': 'ask',
  ask_to_edit: 'ask',
  'ask to edit': 'ask',
  'ask-before-edits': 'ask',
  ask_before_edits: 'ask',
  'ask before edits': 'ask',
  'auto-edit': 'auto-edit',
  'edit-automatically': 'auto-edit',
  edit_automatically: 'auto-edit',
  'edit automatically': 'auto-edit',
}

export function parsePermissionMode(text: unknown): PermissionMode | null {
  if (typeof text !== 'string') return null
  const name = text.trim().toLowerCase()
  return Object.hasOwn(MODE_BY_NAME, name) ? (MODE_BY_NAME[name] ?? null) : null
}

// Lists that earlier versions wrote as their defaults; they stand for "all modes".
const LEGACY_CYCLES = ['safe,allow-all', 'safe,ask,allow-all']

function isLegacyCyclablePermissionModeSet(modes: readonly unknown[]): boolean {
  return LEGACY_CYCLES.includes(modes.join(','))
}

/** The same cycle, begun elsewhere, so that it is not taken for one of the lists above when it is loaded again. */
export function toStorableCycle(list: unknown): unknown {
  if (!Array.isArray(list) || !isLegacyCyclablePermissionModeSet(list)) return list
  return [list.at(-1), ...list.slice(0, -1)] as unknown
}

export function normalizeCyclablePermissionModes(list: unknown): PermissionMode[] {
  const entries: unknown[] = Array.isArray(list) ? list : []
  const modes = [...new Set(entries.map(parsePermissionMode).filter((mode) => mode !== null))]
  if (modes.length < 2 || isLegacyCyclablePermissionModeSet(modes)) return [...PERMISSION_MODE_ORDER]
  return modes
}
