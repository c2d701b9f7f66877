/** Arabic and Persian figures, and what stands in them. */
const FIGURES = '0٠۰ 1١۱ 2٢۲ 3٣۳ 4٤۴ 5٥۵ 6٦۶ 7٧۷ 8٨۸ 9٩۹ .٫ ,٬ %٪'.split(' ')
/** Signs that look the same and are not: models put a space that breaks no line between 5 and €, keyboards another. */
const LOOK_ALIKE = [' \u00a0\u2009\u202f', '-\u2011\u2212', "'\u2019", '¥￥', ...FIGURES]
/** Those of full width, which Chinese input methods write, have the order of the plain ones. */
const FULL_WIDTH = /[\uff01-\uff5e]/
const TO_FULL_WIDTH = 0xfee0
const OTHERS = new RegExp(`[${LOOK_ALIKE.map((signs) => signs.slice(1)).join('')}]|${FULL_WIDTH.source}`, 'g')

const toPlainWidth = (character: string): string =>
  FULL_WIDTH.test(character) ? String.fromCharCode(character.charCodeAt(0) - TO_FULL_WIDTH) : character

/** Latin letters with accents, some of which are no letter and accent to a computer. */
const ACCENTED = /[\u00c0-\u024f\u1e00-\u1eff]/g
const NOT_PARTED: Record<string, string> = { ł: 'l', Ł: 'L', ø: 'o', Ø: 'O', đ: 'd', Đ: 'D', ı: 'i' }

const withoutAccent = (letter: string): string => {
  const plain = NOT_PARTED[letter] ?? letter.normalize('NFD')[0]!
  return /[a-z]/i.test(plain) ? plain : letter
}

/** By each plain letter, itself and those with accents. Turkish has İ for i and I for ı, which no pattern knows. */
const LETTERS = new Map([
  ['i', 'iİ'],
  ['I', 'Iı'],
])
for (let code = 0xc0; code <= 0x1eff; code = code === 0x24f ? 0x1e00 : code + 1) {
  const letter = String.fromCharCode(code)
  const plain = withoutAccent(letter)
  if (plain !== letter) LETTERS.set(plain, (LETTERS.get(plain) ?? plain) + letter)
}

/** All that a search takes for it, itself among them: people write "Etats" for "États". */
export function findAlike(character: string): string | undefined {
  const narrow = toPlainWidth(character)
  const alike = LOOK_ALIKE.find((signs) => signs.includes(narrow)) ?? LETTERS.get(withoutAccent(narrow))
  if (!/^[!-~]$/.test(narrow)) return alike
  return (alike ?? narrow) + String.fromCharCode(narrow.charCodeAt(0) + TO_FULL_WIDTH)
}

/** With one sign for all that look like it, each at its place. */
export const withPlainSigns = (text: string): string =>
  text.replace(OTHERS, (character) => findAlike(character)![0]!)

/** Letters that not every keyboard has: many write "Weiss" for "Weiß", and "coeur" for "cœur". */
export const JOINED_LETTERS = [
  ['ß', 'ss'],
  ['œ', 'oe'],
  ['æ', 'ae'],
] as const
const PAIRS = new Map<string, string>(JOINED_LETTERS)

/**
 * What a search leaves out: a soft hyphen says where a word may be parted, and some programs write an accent behind its
 * letter. In small letters, İ is an i with one.
 */
export const LEFT_OUT = /[\u00ad\u0300-\u036f]/g

/** A text as it is compared with others in a search. It may have another length than the text; see `find-places`. */
export const asSearched = (text: string): string =>
  withPlainSigns(text.toLowerCase())
    .replace(LEFT_OUT, '')
    .replace(ACCENTED, withoutAccent)
    .replace(/[ßœæ]/g, (letter) => PAIRS.get(letter)!)
