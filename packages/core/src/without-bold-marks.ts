import { NEVER_FIRST, NEVER_LAST, SIGN_STARS } from './written-stars'

const BOLD = new RegExp(String.raw`\*\*(?!${NEVER_FIRST})(.+?)(?<!${NEVER_LAST})\*\*`, 'g')
const SIGN = '\uE001'

/** For lines that show no bold text. Stars that hide a part of a name or number stay, as in 138****0001. */
export const withoutBoldMarks = (text: string): string =>
  text
    .replace(SIGN_STARS, (stars) => SIGN.repeat(stars.length))
    .replace(BOLD, '$1')
    .replaceAll(SIGN, '*')
