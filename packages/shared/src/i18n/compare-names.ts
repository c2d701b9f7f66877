import { i18n } from './instance'

let order: { language?: string; compare: Intl.Collator['compare'] } | undefined

/** In the order in which the user looks for names: Chinese ones stand by their sound in a Chinese window. */
export function compareNames(a: string, b: string): number {
  const language = i18n.resolvedLanguage
  if (order?.language !== language || !order) {
    order = { language, compare: new Intl.Collator(language, { sensitivity: 'base' }).compare }
  }
  return order.compare(a, b)
}
