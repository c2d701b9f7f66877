/*
 * Gathers the text of drawings, one trimmed string for each a:p, with breaks as spaces. elementsOf
 * gives an empty list for a missing parent, so lookups can be chained without checks.
 */
import type { Document, Element } from '@xmldom/xmldom'
import { writeRun } from './write-run'

/** The texts of what is drawn, as slides and charts are. */
export function paragraphsOf(element: Document | Element | undefined): string[] {
  return elementsOf(element, 'a:p').map((paragraph) =>
    elementsOf(paragraph, '*')
      .map((part) => (part.tagName === 'a:br' ? ' ' : part.tagName === 'a:t' ? readRun(part) : ''))
      .join('')
      .trim(),
  )
}

/**
 * Without an a:rPr the baseline becomes NaN, which isn't above 0, so the text counts as neither
 * raised nor struck.
 */
function readRun(text: Element): string {
  const [look] = elementsOf(text.parentNode as Element, 'a:rPr')
  return writeRun(text.textContent ?? '', {
    isRaised: Number(look?.getAttribute('baseline')) > 0,
    isStruck: /^(sng|dbl)Strike$/.test(look?.getAttribute('strike') ?? ''),
  })
}

export function elementsOf(parent: Document | Element | undefined, name: string): Element[] {
  return parent ? Array.from(parent.getElementsByTagName(name)) : []
}
