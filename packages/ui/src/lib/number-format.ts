/** Austrians write 1.234.567, as their spreadsheets do. The browser knows that of their amounts of money only. */
export const createNumberFormat = (language: string, options: Intl.NumberFormatOptions) =>
  new Intl.NumberFormat(language === 'de-AT' ? 'de' : language, options)
