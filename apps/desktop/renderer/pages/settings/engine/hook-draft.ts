/*
 * Turns a stored hook into the flat text fields of a form, checks those fields, and turns them
 * back into a hook. For an edit, the original entry is read through the same draft functions as
 * the user's draft, and only fields whose two readings differ are written over the stored hook.
 * Whatever the form cannot represent is lost in both readings alike, so it counts as unchanged and
 * stays. Reading a draft does not check it, so `validateHookDraft` has to pass before
 * `draftToHook`.
 */
import { toPlainAddress } from '@lumet/core/half-width'
import type {
  OrvanHookCommand,
  OrvanHookDefinition,
  OrvanHookEntry,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import {
  applyEdits,
  findAddressError,
  findPairsError,
  findTimeoutError,
  parseKeyValueLines,
  parseLines,
  stringifyKeyValueLines,
  stringifyLines,
} from './draft-texts'

export const HOOK_EVENTS = [
  'PreToolUse',
  'PostToolUse',
  'PostToolUseFailure',
  'PermissionRequest',
  'UserPromptSubmit',
  'SessionStart',
  'SessionEnd',
  'Stop',
  'Notification',
  'PreCompact',
  'SubagentStart',
  'SubagentStop',
]

/** The first command of a hook as the user types it. */
export interface HookDraft {
  scope: OrvanSettingsScope
  event: string
  matcher: string
  type: OrvanHookCommand['type']
  /**
   * A command line when `type` is 'command', an address for any other type.
   */
  commandOrUrl: string
  name: string
  description: string
  /**
   * Kept as text so that blank can mean no time-out and bad input can be reported.
   */
  timeout: string
  /**
   * One `KEY=value` a line, read for commands only; `headers` has the same form and is read for
   * the other types.
   */
  env: string
  headers: string
  allowedEnvVars: string
  async: boolean
  once: boolean
  /**
   * Belongs to the whole hook, while `async` and `once` belong to its first command.
   */
  sequential: boolean
}

export function createEmptyHookDraft(): HookDraft {
  return {
    scope: 'user',
    event: 'PreToolUse',
    matcher: '*',
    type: 'command',
    commandOrUrl: '',
    name: '',
    description: '',
    timeout: '',
    env: '',
    headers: '',
    allowedEnvVars: '',
    async: false,
    once: false,
    sequential: false,
  }
}

export function hookToDraft({ scope, event, hook }: OrvanHookEntry): HookDraft {
  // A hook with an empty list still gets a draft, that of a blank command.
  const [command = { type: 'command' }] = hook.hooks
  const type = command.type ?? 'command'
  return {
    scope: scope === 'workspace' ? 'workspace' : 'user',
    event,
    matcher: hook.matcher ?? '*',
    type,
    commandOrUrl: (type === 'command' ? command.command : command.url) ?? '',
    name: command.name ?? '',
    description: command.description ?? '',
    timeout: command.timeout === undefined ? '' : String(command.timeout),
    env: stringifyKeyValueLines(command.env),
    headers: stringifyKeyValueLines(command.headers),
    allowedEnvVars: stringifyLines(command.allowedEnvVars),
    async: command.async ?? false,
    once: command.once ?? false,
    sequential: hook.sequential ?? false,
  }
}

/**
 * Blank texts and unticked boxes become undefined, so they compare equal to fields that were never
 * stored. A time-out of " 15000 " gives 15000, while "soon" would give NaN. Fields of the other
 * type are left out of the result, which makes `applyEdits` clear them when the type of an edited
 * hook changes.
 */
function readCommand(draft: HookDraft): OrvanHookCommand {
  const { type, name, description, timeout } = draft
  return {
    type,
    name: name.trim() || undefined,
    description: description.trim() || undefined,
    timeout: timeout.trim() ? Number(timeout) : undefined,
    ...(type === 'command'
      ? {
          command: draft.commandOrUrl.trim(),
          env: parseKeyValueLines(draft.env),
          async: draft.async || undefined,
        }
      : {
          url: toPlainAddress(draft.commandOrUrl),
          headers: parseKeyValueLines(draft.headers),
          allowedEnvVars: parseLines(draft.allowedEnvVars),
          once: draft.once || undefined,
        }),
  }
}

const readDefinition = ({ matcher, sequential }: HookDraft) => ({
  matcher,
  sequential: sequential || undefined,
})

/** Further commands of an edited hook stay. */
export function draftToHook(draft: HookDraft, edited?: OrvanHookEntry): OrvanHookDefinition {
  const command = readCommand(draft)
  if (!edited) return { ...readDefinition(draft), hooks: [command] }
  const before = hookToDraft(edited)
  // `first` is undefined when the stored list is empty; the command from the draft is then used as
  // it is.
  const [first, ...others] = edited.hook.hooks
  return {
    ...applyEdits(edited.hook, readDefinition(before), readDefinition(draft)),
    hooks: [first ? applyEdits(first, readCommand(before), command) : command, ...others],
  }
}

/** The keys of what is wrong, by field. */
export function validateHookDraft(draft: HookDraft): Partial<Record<keyof HookDraft, string>> {
  // Fields that `readCommand` ignores for this type are not checked, so a leftover bad header line
  // cannot block saving a command.
  const isCommand = draft.type === 'command'
  return {
    matcher: findMatcherError(draft.matcher),
    commandOrUrl: isCommand ? undefined : findAddressError(draft.commandOrUrl),
    timeout: findTimeoutError(draft.timeout),
    env: isCommand ? findPairsError(draft.env) : undefined,
    headers: isCommand ? undefined : findPairsError(draft.headers),
  }
}

/** The engine takes it as a regular expression; "*" stands for everything. */
function findMatcherError(matcher: string): string | undefined {
  // Has to come before the compile step: a lone "*" has nothing to repeat, so `new RegExp('*')`
  // throws.
  if (matcher.trim() === '*') return undefined
  try {
    new RegExp(matcher)
    return undefined
  } catch {
    return 'settings.orvan.error.matcher'
  }
}
