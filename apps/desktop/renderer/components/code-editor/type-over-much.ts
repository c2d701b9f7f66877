import { EditorView } from '@codemirror/view'

const MUCH = 500

function typeOver(view: EditorView, text: string): boolean {
  const { from, to } = view.state.selection.main
  if (to - from < MUCH) return false
  view.dispatch(view.state.replaceSelection(text), { userEvent: 'input.type', scrollIntoView: true })
  return true
}

/** Takes a long selection away at once: the browser would take coloured words away one by one, for minutes. */
export const typeOverMuch = EditorView.domEventHandlers({
  beforeinput: ({ inputType, data }, view) => {
    // A menu's or a system's own commands, and what is dragged elsewhere.
    if (inputType.startsWith('delete')) return typeOver(view, '')
    return inputType === 'insertText' && data !== null && typeOver(view, data)
  },
  // The browser lets nobody take an input method's letters from it; but here they aren't in the text yet.
  compositionstart: (_event, view) => {
    typeOver(view, '')
  },
})
