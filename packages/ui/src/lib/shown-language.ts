/** In which the page shows an element. */
export const languageOf = (element: Element): string => element.closest<HTMLElement>('[lang]')?.lang || 'en'
