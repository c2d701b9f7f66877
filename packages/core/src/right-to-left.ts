/** Whether a part of the text runs from right to left, as Arabic and Hebrew do. */
export const hasRightToLeft = (text: string): boolean => /[\u0590-\u08FF]/.test(text)
