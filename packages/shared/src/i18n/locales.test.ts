/*
 * Compares each catalogue with the English one, key by key, and then checks the plural forms of
 * the English keys alone. As all catalogues must have the same keys, the second test holds for the
 * other languages too.
 */
import { expect, test } from 'vitest'
import { LOCALE_REGISTRY } from './languages'

const PLURAL_FORMS = ['few', 'many', 'one', 'other']
const english: Record<string, string> = LOCALE_REGISTRY.en.messages

/** What a text leaves to the screen that shows it: values to fill in, and words to wrap. */
const slotsOf = (text: string | undefined): string[] => (text?.match(/\{\{.*?\}\}|<\/?\w+>/g) ?? []).sort()

test.each(Object.entries(LOCALE_REGISTRY))(
  'the texts in %s match the English ones',
  (_code, { messages }) => {
    const entries = Object.entries<string>(messages)
    const keys = entries.map(([key]) => key)
    // Only the right side is sorted, so a catalogue whose keys are out of order fails as well.
    expect(keys).toEqual(Object.keys(english).sort())
    expect(entries.filter(([key, text]) => `${slotsOf(text)}` !== `${slotsOf(english[key])}`)).toEqual([])
    expect(entries.filter(([, text]) => text === '' || text !== text.trim())).toEqual([])
  },
)

test('a text that depends on a number has all plural forms', () => {
  const groups = new Map<string, string[]>()
  for (const key of Object.keys(english)) {
    // Splits at the last underscore: 'chat.filesCount_one' gives the base 'chat.filesCount' and
    // the form 'one'.
    const [, base, form] = /^(.*)_(\w+)$/.exec(key) ?? []
    if (base && form) groups.set(base, [...(groups.get(base) ?? []), form])
  }
  expect([...groups].filter(([, forms]) => `${forms}` !== `${PLURAL_FORMS}`)).toEqual([])
})
