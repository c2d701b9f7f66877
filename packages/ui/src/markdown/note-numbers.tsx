import { use, type ComponentProps, type ReactNode } from 'react'
import { MarkdownContext } from './markdown-context'

/** A block that is parsed alone would count its notes from 1. */
function useNoteNumber(place = ''): number | undefined {
  const { notes } = use(MarkdownContext)
  const [, name] = /^#?user-content-fn-(.+)/.exec(place) ?? []
  if (!notes || !name) return undefined
  return notes.split('\n').findIndex((each) => encodeURI(each) === name) + 1 || undefined
}

export function NoteNumber({ place, children }: { place?: string; children: ReactNode }) {
  return useNoteNumber(place) ?? children
}

/** Notes are listed below the text. */
export function ListItem(props: ComponentProps<'li'>) {
  return <li {...props} value={useNoteNumber(props.id) ?? props.value} />
}
