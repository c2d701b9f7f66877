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
