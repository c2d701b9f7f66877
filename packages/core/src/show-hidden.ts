/** Controls, and marks that turn a line around or take no room. Joiners stay: they hold an emoji together. */
const HIDDEN = /[^\P{Cc}\n\t]|[^\P{Cf}\u200D]|[\u2028\u2029\u034F\u115F\u1160\u2800\u3164\uFFA0]/gu

/** Some marks look as empty as a blank. */
const BLANK_LINES = /\n(?:(?:[^\S\n]|[\p{Cf}\u034F\u115F\u1160\u2800\u3164\uFFA0])*\n){2,}/gu

/** Only plain blanks end with their line; others would fill as many lines as they like. */
const LONG_GAP = /[^\S\n]{50,}/gu

/** Cyrillic and Greek letters that nobody can tell from Latin ones. */
const TWINS = 'асеіјорѕухһԁԛԝӏАВЕЅІЈКМНОРСТУХοΑΒΕΖΗΙΚΜΝΟΡΤΥΧ'

/** A name in which they stand among Latin letters: with two of them, docker.com is another site. */
const MIXED_NAME = new RegExp(
  String.raw`(?<![\p{L}\p{N}._-])(?=[\p{Script=Latin}\p{N}._-]*[${TWINS}])(?=[${TWINS}\p{N}._-]*\p{Script=Latin})[${TWINS}\p{Script=Latin}\p{N}._-]+(?![\p{L}\p{N}._-])`,
  'gu',
)

const nameCode = (mark: string) => `‹U+${mark.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}›`

/**
 * A text that somebody is asked to agree to: nothing in it hides, changes places, pushes the rest out of sight or looks like
 * something else.
 */
export function showHidden(text: string): string {
  return text
    .replaceAll('\r\n', '\n')
    .replace(BLANK_LINES, '\n⋮\n')
    .replace(LONG_GAP, ' ⋮ ')
    .replace(MIXED_NAME, (name) => name.replace(new RegExp(`[${TWINS}]`, 'g'), nameCode))
    .replace(HIDDEN, nameCode)
}

/** Signs that write what follows from right to left, digits too: 12 reads as 21. No language needs them. */
const OVERRIDES = /[\u202D\u202E]/g

/** A text of the same length in which figures and names read as they are. */
export const withoutOverrides = (text: string): string => text.replace(OVERRIDES, '\uFFFD')
