import { asRecord, readSettings, type Settings } from './settings-file'

/**
 * Puts variables in place of each `${NAME}`, whatever they hold. What is not known stays as it is, so that a server
 * or a log tells which one lacks.
 */
export function expandVariables(
  texts: Record<string, string> | undefined,
  valueOf: (name: string) => string | undefined,
): Record<string, string> {
  const expand = (text: string) =>
    text.replace(/\$\{([^}]+)\}/g, (written, name: string) => valueOf(name) ?? written)
  return Object.fromEntries(Object.entries(texts ?? {}).map(([name, text]) => [name, expand(String(text))]))
}

/**
 * Looks in the environment first, then among those that the user's settings keep. What a workspace's settings name so
 * themselves, they mean: another server must not get the user's.
 */
export function variableReader(own: Settings = {}): (name: string) => string | undefined {
  const kept = asRecord(readSettings('user', '').env)
  return (name) => {
    if (Object.hasOwn(own, name)) return String(own[name])
    const value = process.env[name] ?? (Object.hasOwn(kept, name) ? kept[name] : undefined)
    return typeof value === 'string' ? value : undefined
  }
}
