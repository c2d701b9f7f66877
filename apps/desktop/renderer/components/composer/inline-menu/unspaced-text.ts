import { FULL_WIDTH_MARKS } from '@lumet/core/bare-address'

/** For a set of a pattern: Chinese and Japanese put no space between words, nor after their marks. */
export const UNSPACED_TEXT = `${FULL_WIDTH_MARKS}\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}`
