import type * as z from 'zod'

/** Models fill in what they mean to leave out, with null or an empty text: an empty path would be another folder. */
export function dropEmptyArguments(
  { shape }: z.ZodObject,
  args: Record<string, unknown>,
): Record<string, unknown> {
  const isLeftOut = (name: string) =>
    (args[name] === null || args[name] === '') &&
    (shape[name] as z.ZodType | undefined)?.safeParse(undefined).success
  return Object.fromEntries(Object.entries(args).filter(([name]) => !isLeftOut(name)))
}

/** Why a call is not made as it is: without the `session_id` that a model gave it, it would change another session. */
export function refuseUnknownArguments(
  names: readonly string[],
  args: Record<string, unknown>,
): string | undefined {
  // Names with an underscore are mere notes.
  const isKnown = (name: string) => names.includes(name) || name.startsWith('_')
  const unknown = Object.keys(args).filter((name) => !isKnown(name))
  return unknown.length > 0 ? `there is no ${unknown.join(', ')}, only ${names.join(', ')}` : undefined
}
