const BETWEEN_LETTERS = /^[A-Za-z0-9]{2}$/

/** Names of which a part is hidden, as in 张*伟、李*芳 or 王*和李*. */
const HIDDEN_NAMES = /^\p{Script=Han}\*\p{Script=Han}? ?[、，和与及] ?\p{Script=Han}{1,2}\*/u
const NEXT_NAME = /^([,;、，；]| ?[和与及] ?\p{Script=Han}{1,2}$)/u

/**
 * Whether the single stars around a text are signs of their own, though Markdown takes them for emphasis: those that
 * multiply, as in 12*30*1.1 and (a+b)*(c+d)*(e+f), and those that stand for all, as in count(*) and t.*, u.*
 */
export function areStarsWritten(before = '', starred: string, after = ''): boolean {
  const [first = '', last = ''] = [starred[1], starred.at(-2)]
  const places = [before + first, last + after]
  return (
    places.some((beside) => BETWEEN_LETTERS.test(beside)) ||
    // A bracket may also stand beside emphasis, as in "*f*(x)".
    places.every((beside) => /^[A-Za-z0-9)\]%][A-Za-z0-9([]$/.test(beside)) ||
    /^\*+[),;、，；]/.test(starred) ||
    // As in *.sql、*.txt.
    /[(、]/.test(last) ||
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
  // Behind a Chinese comma, the second sign begins what is set off: 2**10，**合计**.
  const isOnePower = /^\d\d$/.test(places[0]!) && /^[，、：；（]/.test(places[1]!)
  // So are two stars that hide names, as in 张**、李**.
  return (
    NEXT_NAME.test(text) ||
    isOnePower ||
    (places.every((beside) => BETWEEN_LETTERS.test(beside)) && /[^A-Za-z0-9]/.test(text))
  )
}

/** Stars that hide a part of a value, as in 138****0001. Two such in a text would be marks, and the number another one. */
export const HIDING_STARS = /(?<!\*)((?<=[A-Za-z0-9@])\*{3,}|\*{4,})(?=[A-Za-z0-9@])/g
