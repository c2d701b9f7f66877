/*
 * Builds an editor extension that underlines one word. The mark is worked out once, when the field
 * is created, and the first change of the document empties the field for good.
 */
import { StateField, type EditorState, type Extension } from '@codemirror/state'
import { Decoration, EditorView, type DecorationSet } from '@codemirror/view'

const look = Decoration.mark({ class: 'cm-sql-error' })
const theme = EditorView.theme({ '.cm-sql-error': { textDecoration: 'underline wavy var(--destructive)' } })

function markWord(state: EditorState, place: number): DecorationSet {
  if (place >= state.doc.length) return Decoration.none
  // Where there is no word, the one character at the place is marked, since a mark must not be
  // empty.
  return Decoration.set(look.range(place, Math.max(state.wordAt(place)?.to ?? 0, place + 1)))
}

/** Marks the word at a place as wrong, until the text changes. */
export function errorMark(place: number): Extension {
  const field = StateField.define<DecorationSet>({
    create: (state) => markWord(state, place),
    update: (marks, { docChanged }) => (docChanged ? Decoration.none : marks),
    provide: (own) => EditorView.decorations.from(own),
  })
  return [field, theme]
}
