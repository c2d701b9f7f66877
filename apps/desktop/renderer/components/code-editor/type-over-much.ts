import { EditorView } from '@codemirror/view'

const MUCH = 500

/** What is typed replaces a long selection at once: the browser would take coloured words away one by one, for minutes. */
export const typeOverMuch = EditorView.domEventHandlers({
  beforeinput({ inputType, data }, view) {
    const { from, to } = view.state.selection.main
    if (inputType !== 'insertText' || data === null || to - from < MUCH) return false
    view.dispatch(view.state.replaceSelection(data), { userEvent: 'input.type', scrollIntoView: true })
    return true
  },
})
