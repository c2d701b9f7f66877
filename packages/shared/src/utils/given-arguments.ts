import type * as z from 'zod'

export const isEmptyArgument = (value: unknown): boolean => value === null || value === ''

/** Models fill in what they mean to leave out, with null or an empty text: an empty path would be another folder. */
export function dropEmptyArguments(
  { shape }: z.ZodObject,
  args: Record<string, unknown>,
): Record<string, unknown> {
  const isLeftOut = (name: string) =>
    isEmptyArgument(args[name]) && (shape[name] as z.ZodType | undefined)?.safeParse(undefined).success
  return Object.fromEntries(Object.entries(args).filter(([name]) => !isLeftOut(name)))
}

/** Models know other programs, whose tools want to hear why they are called, and how. It changes nothing of what is done. */
const ABOUT_CALL =
  /^(explanation|reasoning|rationale|justification|thoughts?|thinking|tool(summary|action)|taskprogress|securityrisk|requiresapproval|(runin|is)background|waitforprevioustools|timeout(ms|seconds)?)$/
const ABOUT_CALL_OR_DATA = /^(description|intent|purpose|reason)$/

/**
 * Why a call is not made as it is: without the `session_id` that a model gave it, it would change another session. Of a
 * call that `mayHoldTexts` to be stored, a `description` is one of them, and would be lost.
 */
export function refuseUnknownArguments(
  names: readonly string[],
  args: Record<string, unknown>,
  mayHoldTexts = false,
): string | undefined {
  const isAboutCall = (name: string) => {
    const word = name.replaceAll('_', '').toLowerCase()
    return ABOUT_CALL.test(word) || (!mayHoldTexts && ABOUT_CALL_OR_DATA.test(word))
  }
  // Names with an underscore are mere notes.
  const isKnown = (name: string) => names.includes(name) || name.startsWith('_') || isAboutCall(name)
  const unknown = Object.keys(args).filter((name) => !isKnown(name) && !isEmptyArgument(args[name]))
  return unknown.length > 0 ? `there is no ${unknown.join(', ')}, only ${names.join(', ')}` : undefined
}
