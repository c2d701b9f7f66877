/*
 * Gives the code editor its look in two parts: colours for the syntax tags that a grammar assigns,
 * and a theme for the editor's own elements. Both take nearly all their colours from CSS
 * variables, so a change of the app's theme shows without building the editor anew.
 */
import { HighlightStyle } from '@codemirror/language'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

/** A part in the colour that it has wherever code is shown; what no sample tells, in the theme's own. */
const codeColor = (part: string) => `var(--code-${part}, var(--foreground))`

/**
 * The most specific tag wins, not the order of this list. A property name is also a kind of name,
 * yet it gets the property colour, because its own rule is found before the one for `tags.name`. A
 * tag without a rule falls back to its parent, as a first-level heading does to `tags.heading`.
 */
export const highlightStyle = HighlightStyle.define([
  { tag: tags.keyword, color: codeColor('keyword') },
  { tag: tags.heading, color: 'var(--accent-text)', fontWeight: '600' },
  { tag: [tags.definition(tags.propertyName), tags.propertyName], color: codeColor('property') },
  { tag: [tags.link, tags.url], color: 'var(--info-text)' },
  { tag: tags.monospace, color: 'var(--success-text)' },
  { tag: tags.strong, fontWeight: '600' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: [tags.processingInstruction, tags.meta], color: 'var(--muted-foreground)' },
  { tag: [tags.string, tags.special(tags.string)], color: codeColor('string') },
  { tag: [tags.number, tags.bool, tags.null], color: codeColor('number') },
  { tag: tags.standard(tags.name), color: codeColor('function') },
  { tag: [tags.name, tags.typeName], color: 'var(--foreground)' },
  { tag: tags.operator, color: codeColor('operator') },
  { tag: [tags.punctuation, tags.bracket], color: 'var(--foreground)' },
  { tag: tags.comment, color: codeColor('comment') },
])

/**
 * Background, font size and minimum height are left to the element around the editor. The long
 * selector for the selection is needed because CodeMirror's own rule for a focused editor is just
 * as specific and would otherwise win over the short one. The completion list is styled for
 * editors whose extensions bring one.
 */
export const editorLooks = EditorView.theme({
  '&': {
    backgroundColor: 'transparent',
    color: 'var(--foreground)',
    fontSize: 'inherit',
    minHeight: 'inherit',
  },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--font-mono)', lineHeight: '1.6' },
  '.cm-content': {
    caretColor: 'var(--foreground)',
    padding: '10px 4px',
    fontVariantLigatures: 'none',
  },
  '.cm-cursor': { borderLeftColor: 'var(--foreground)' },
  '.cm-placeholder': { color: 'var(--muted-foreground)' },
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground': {
    backgroundColor: 'color-mix(in oklab, var(--accent) 25%, transparent)',
  },
  '.cm-tooltip.cm-tooltip-autocomplete': {
    backgroundColor: 'var(--popover)',
    color: 'var(--foreground)',
    border: '1px solid var(--border)',
    borderRadius: '8px',
    overflow: 'hidden',
  },
  // While the next list is sought, the last one stands beside another word.
  '.cm-tooltip-autocomplete.cm-tooltip-autocomplete-disabled': { visibility: 'hidden' },
  '.cm-tooltip.cm-tooltip-autocomplete > ul': { fontFamily: 'var(--font-mono)', fontSize: '12px' },
  '.cm-tooltip.cm-tooltip-autocomplete > ul > li[aria-selected]': {
    backgroundColor: 'var(--accent-solid)',
    color: 'white',
  },
})
