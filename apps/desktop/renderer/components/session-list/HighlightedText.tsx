import { asSearched } from '@lumet/core/plain-signs'
import { Fragment, memo } from 'react'

export interface HighlightedTextProps {
  text: string
  /** Every place where it stands is marked, whatever its letter case. */
  query: string
}

export const HighlightedText = memo(function HighlightedText({ text, query }: HighlightedTextProps) {
  if (!query.trim()) return text
  return splitAtMatches(text, query).map((part, i) => (
    <Fragment key={i}>
      {i % 2 ? <mark className="rounded-xs bg-yellow-300/40 text-inherit">{part}</mark> : part}
    </Fragment>
  ))
})

/** Every second part is a match. */
function splitAtMatches(text: string, query: string): string[] {
  const [inText, wanted] = [asSearched(text), asSearched(query)]
  const parts: string[] = []
  let end = 0
  for (let at; (at = inText.indexOf(wanted, end)) >= 0;) {
    parts.push(text.slice(end, at), text.slice(at, at + query.length))
    end = at + query.length
  }
  return [...parts, text.slice(end)]
}
