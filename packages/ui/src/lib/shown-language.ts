import { useTranslation } from 'react-i18next'

/** As people write it in the user's country: to a Swiss, 1.234 is little more than one. */
const asInCountry = (language: string): string =>
  navigator.languages.find((each) => each.startsWith(`${language}-`)) ?? language

/** In which the page shows an element. */
export const languageOf = (element: Element): string =>
  asInCountry(element.closest<HTMLElement>('[lang]')?.lang || 'en')

/** In which the page shows figures and days. */
export const useShownLanguage = (): string => asInCountry(useTranslation().i18n.language)
