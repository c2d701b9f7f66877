/** Signs that no emphasis begins with, and those that none ends with. */
export const NEVER_FIRST = String.raw`[\s,;:)\]}，、。；：！？）」』》】]`
export const NEVER_LAST = String.raw`[\s([{（「『《【]`

const BETWEEN_LETTERS = /^[A-Za-z0-9]{2}$/

const FACTOR_END = String.raw`\p{L}\p{N})\]%\p{Sc}`
const FACTOR_START = String.raw`\p{L}\p{N}([\p{Sc}`
const BETWEEN_FACTORS = new RegExp(`^[${FACTOR_END}][${FACTOR_START}]$`, 'u')

/** Names of which a part is hidden, as in 张*伟、李*芳, 王*和李* or 王**（VIP）、李**. */
const HIDDEN_NAMES =
  /^\p{Script=Han}(?:\*\p{Script=Han}?|\*\*) ?(?:[（(][^（）()]*[）)] ?)?[、，和与及] ?\p{Script=Han}{1,2}\*/u
const NEXT_NAME = /^([,;、，；]| ?[和与及] ?\p{Script=Han}{1,2}$)/u

/**
 * Whether the single stars around a text are signs of their own, though Markdown takes them for emphasis: those that
 * multiply, as in 12*30*1.1 and (a+b)*(c+d)*(e+f), those that stand for all, as in count(*) and t.*, u.*, and those in
 * whose place a newsletter has its reader's name, as in *|FNAME|*
 */
export function areStarsWritten(before = '', starred: string, after = ''): boolean {
  const [first = '', last = ''] = [starred[1], starred.at(-2)]
  const places = [before + first, last + after]
  return (
    places.some((beside) => BETWEEN_LETTERS.test(beside)) ||
    // A bracket may also stand beside emphasis, as in "*f*(x)".
    places.every((beside) => BETWEEN_FACTORS.test(beside)) ||
    // As in "*金额=单价*数量*".
    (starred.includes('=') && BETWEEN_FACTORS.test(places[1]!)) ||
    /^\*+[),;、，；]/.test(starred) ||
    // As in 2*(1+5%).
    /^[A-Za-z0-9]\($/.test(places[0]!) ||
    // As in *.sql、*.txt.
    /[(、]/.test(last) ||
    /^\*\\?\|.*\|\*$/.test(starred) ||
    HIDDEN_NAMES.test(before + starred)
  )
}

/**
 * Likewise of double stars, which raise to a power, as in 2**10 + 2**5. They may also set a part of a word off, in which
 * there is no blank and no other sign.
 */
export function arePowersWritten(before = '', starred: string, after = ''): boolean {
  const text = starred.slice(2, -2)
  const places = [before + text.slice(0, 1), text.slice(-1) + after]
  // So are two stars that hide names, as in 张**、李**.
  return (
    NEXT_NAME.test(text) ||
    HIDDEN_NAMES.test(before + starred) ||
    // Folders of any depth, as in src/**/*.sql.
    places[0] === '//' ||
    (places.every((beside) => BETWEEN_LETTERS.test(beside)) && /[^A-Za-z0-9]/.test(text))
  )
}

/**
 * Stars that are signs whatever else stands in the text: those that hide a part of a value, as in 138****0001, and two between
 * digits. Two such in a text would be marks, and its figures others.
 */
export const SIGN_STARS =
  /(?<!\*)((?<=\d)\*\*(?=\d)|(?<=[\p{L}\p{N}@-])\*{3,}(?=[\p{L}\p{N}@-])|\*{4,}(?=[\p{L}\p{N}@-]))/gu

const ENDS_EMPHASIS = String.raw`(?<=(?:^|[^${FACTOR_END}*])\*[^*\n]+\*)`
const BEGINS_EMPHASIS = String.raw`(?=[^*\n]+\*(?![${FACTOR_START}*]))`

/** Stars that multiply, as in 价*(1-x)*量, and not those of "*f*(x)". */
export const MULTIPLYING_STARS = new RegExp(
  String.raw`(?<=[${FACTOR_END}])(\*)(?=[${FACTOR_START}])(?!${ENDS_EMPHASIS}|${BEGINS_EMPHASIS})`,
  'gmu',
)
