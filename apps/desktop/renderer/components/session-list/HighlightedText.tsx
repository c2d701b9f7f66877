import { findPlaces } from '@lumet/core/find-places'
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
  const parts: string[] = []
  let end = 0
  for (const place of findPlaces(text, query)) {
    parts.push(text.slice(end, place.start), text.slice(place.start, place.end))
    end = place.end
  }
  return [...parts, text.slice(end)]
}
