/**
 * What is half filled in, so that a look at another chat or page doesn't lose it. It lasts as long as the page, and
 * leaves it never: a form may hold a password.
 */
const begun = new Map<string, unknown>()

export function keepBegunForm(form: string, values: unknown): void {
  begun.set(form, values)
}

export function readBegunForm<Values>(form: string): Values | undefined {
  return begun.get(form) as Values | undefined
}

export function forgetBegunForm(form: string): void {
  begun.delete(form)
}
