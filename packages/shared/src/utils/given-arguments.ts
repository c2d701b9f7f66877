import * as z from 'zod'

const isEmptyArgument = (value: unknown): boolean => value === null || value === ''

/** Some models write all values as texts. Only what the tool could not take as it is, is read so. */
function readWritten(field: z.core.$ZodType, value: unknown): unknown {
  if (typeof value !== 'string' || z.safeParse(field, value).success) return value
  try {
    const meant: unknown = JSON.parse(/^\s*(true|false)\s*$/i.test(value) ? value.toLowerCase() : value)
    return z.safeParse(field, meant).success ? meant : value
  } catch {
    return value
  }
}

/**
 * What a model means by a value. It fills in what it would leave out, with null or an empty text: an empty path would be
 * another folder.
 */
export function readArgument(field: z.core.$ZodType, value: unknown): unknown {
  const isLeftOut = isEmptyArgument(value) && z.safeParse(field, undefined).success
  return isLeftOut ? undefined : readWritten(field, value)
}

export function readArguments(
  { shape }: z.ZodObject,
  args: Record<string, unknown>,
): Record<string, unknown> {
  const read = ([name, value]: [string, unknown]) =>
    [name, Object.hasOwn(shape, name) ? readArgument(shape[name] as z.ZodType, value) : value] as const
  return Object.fromEntries(
    Object.entries(args)
      .map(read)
      .filter(([, value]) => value !== undefined),
  )
}

/** Models know other programs, whose tools want to hear why they are called, and how. It changes nothing of what is done. */
const ABOUT_CALL =
  /^(explanation|reasoning|rationale|justification|thoughts?|thinking|tool(summary|action)|taskprogress|securityrisk|requiresapproval|waitforprevioustools)$/
const ABOUT_CALL_OR_DATA = /^(description|intent|purpose|reason)$/

const isTimeLimit = (name: string) => /^timeout/i.test(name)

/**
 * Why a call is not made as it is: without the `session_id` that a model gave it, it would change another session. Where it
 * `mayHoldData` that a tool passes on, a `description` is taken for a part of them, and so is null.
 */
export function refuseUnknownArguments(
  names: readonly string[],
  args: Record<string, unknown>,
  mayHoldData = false,
): string | undefined {
  const isAboutCall = (name: string) => {
    const word = name.replaceAll('_', '').toLowerCase()
    // Only what runs a program has a limit, and would wait for it.
    if (isTimeLimit(word) || word.endsWith('background')) return !names.some(isTimeLimit)
    return ABOUT_CALL.test(word) || (!mayHoldData && ABOUT_CALL_OR_DATA.test(word))
  }
  const isUnwanted = (value: unknown) => !mayHoldData && (value === false || isEmptyArgument(value))
  // Names with an underscore are mere notes.
  const isKnown = (name: string) => names.includes(name) || name.startsWith('_') || isAboutCall(name)
  const unknown = Object.keys(args).filter((name) => !isKnown(name) && !isUnwanted(args[name]))
  return unknown.length > 0 ? `there is no ${unknown.join(', ')}, only ${names.join(', ')}` : undefined
}
