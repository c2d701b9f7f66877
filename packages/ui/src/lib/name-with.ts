const ENDS_WIDE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]$/u

/** What a control does, and to which of several things. The colon is that of the label's language. */
export const nameWith = (label: string, of: string): string =>
  ENDS_WIDE.test(label) ? `${label}：${of}` : `${label}: ${of}`
