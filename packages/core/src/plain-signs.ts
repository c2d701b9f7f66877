/** Signs that look the same and are not: models put a space that breaks no line between 5 and €, keyboards another. */
const LOOK_ALIKE = [' \u00a0\u2009\u202f', '-\u2011\u2212', "'\u2019", '¥￥']
const OTHERS = new RegExp(`[${LOOK_ALIKE.map((signs) => signs.slice(1)).join('')}]`, 'g')

/** All that look like it, itself among them. */
export const findAlike = (character: string) => LOOK_ALIKE.find((signs) => signs.includes(character))

/** With one sign for all that look like it, each at its place. */
export const withPlainSigns = (text: string): string =>
  text.replace(OTHERS, (character) => findAlike(character)![0]!)

/** A text as it is compared with others in a search. */
export const asSearched = (text: string): string => withPlainSigns(text.toLowerCase())
