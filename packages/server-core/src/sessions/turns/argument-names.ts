import { isRecord } from '@lumet/core/is-record'
import type { ManagedSession } from '../managed-session'

type Names = Record<string, string>

/**
 * What a source's tool is given, under the names that people know: models may get others. The session remembers them,
 * since the engine's history has those of the models only.
 */
export function nameArguments(
  managed: ManagedSession,
  toolName: string,
  args: Record<string, unknown>,
): Record<string, unknown> {
  if (!toolName.startsWith('mcp__')) return args
  const own = managed.mcpPool?.nameArguments?.(toolName, args)
  const learned = own ? findNames(args, own) : {}
  if (Object.keys(learned).length > 0) managed.argumentNames = { ...managed.argumentNames, ...learned }
  return managed.argumentNames ? (rename(args, managed.argumentNames) as typeof args) : args
}

/** Both hold the same in the same order. */
function findNames(given: unknown, own: unknown): Names {
  if (typeof given !== 'object' || typeof own !== 'object' || !given || !own) return {}
  const ownEntries = Object.entries(own)
  const found = Object.entries(given).map(([name, value], index): Names => {
    const [ownName, ownValue] = ownEntries[index] ?? [name]
    return { ...(ownName !== name && { [name]: ownName }), ...findNames(value, ownValue) }
  })
  return Object.assign({}, ...found) as Names
}

function rename(value: unknown, names: Names): unknown {
  if (Array.isArray(value)) return value.map((each) => rename(each, names))
  if (!isRecord(value)) return value
  const entries = Object.entries(value)
  return Object.fromEntries(
    entries.map(([name, part]) => [Object.hasOwn(names, name) ? names[name]! : name, rename(part, names)]),
  )
}
