import { hasRightToLeft } from '@lumet/core/right-to-left'

const SIGN = String.raw`[^\s\u0590-\u08FF]`
const LETTER = String.raw`(?![\u0590-\u08FF])[\p{L}\d]`
const CODE = new RegExp(
  String.raw`(\+\d[\d ()-]*\d|[+#\p{Sc}]?${LETTER}${SIGN}{0,50}-${SIGN}{0,50}${LETTER}[%\p{Sc}]?)`,
  'u',
)

/**
 * Every second part is a code such as 12-AB-7 or a phone number such as +971 4 555 0123: in Arabic and Hebrew sentences,
 * browsers would show their parts in the opposite order.
 */
export const splitCodes = (text: string): string[] => (hasRightToLeft(text) ? text.split(CODE) : [text])
