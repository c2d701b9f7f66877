import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands'
import { syntaxHighlighting } from '@codemirror/language'
import { Compartment, EditorState, type Extension } from '@codemirror/state'
import { EditorView, highlightSpecialChars, keymap, placeholder as placeholderText } from '@codemirror/view'
import { useSyntaxColors } from '@lumet/ui/code/use-syntax-colors'
import { useEffect, useEffectEvent, useRef, type ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import { editorLooks, highlightStyle } from './editor-looks'
import { typeOverMuch } from './type-over-much'

export interface CodeEditorProps extends Omit<ComponentProps<'div'>, 'onChange' | 'children' | 'ref'> {
  value: string
  onChange?: (text: string) => void
  /** The same for as long as it means the same. */
  language?: Extension
  /** What else belongs to this editor; read once. */
  extensions?: Extension
  readOnly?: boolean
  placeholder?: string
  /** What is edited, for those who cannot see where it stands. */
  label: string
}

const PLAIN: Extension = []

/** A key press costs the same however long the text is. */
export function CodeEditor({
  value,
  onChange,
  language = PLAIN,
  extensions = PLAIN,
  readOnly = false,
  placeholder = '',
  label,
  ...props
}: CodeEditorProps) {
  const parent = useRef<HTMLDivElement>(null)
  const view = useRef<EditorView>(undefined)
  /** What the editor holds: comparing with the document itself would read all of it at each key press. */
  const shown = useRef(value)
  const changing = useRef({ language: new Compartment(), access: new Compartment() })
  const access = readOnly ? [EditorState.readOnly.of(true), EditorView.editable.of(false)] : []

  const report = useEffectEvent((text: string) => {
    shown.current = text
    onChange?.(text)
  })
  const colors = useSyntaxColors()
  const { t } = useTranslation()
  const names = { 'aria-label': label, ...(!readOnly && { 'aria-description': t('codeEditor.tabHint') }) }
  const create = useEffectEvent(() => {
    shown.current = value
    return new EditorView({
      parent: parent.current!,
      doc: value,
      extensions: [
        extensions,
        keymap.of([...defaultKeymap, ...historyKeymap, indentWithTab]),
        history(),
        typeOverMuch,
        // What can't be seen, or turns the text around it.
        highlightSpecialChars(),
        changing.current.language.of(language),
        changing.current.access.of(access),
        syntaxHighlighting(highlightStyle),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of(names),
        placeholderText(placeholder),
        editorLooks,
        EditorView.updateListener.of((update) => {
          if (update.docChanged) report(update.state.doc.toString())
        }),
      ],
    })
  })
  useEffect(() => {
    const editor = create()
    view.current = editor
    return () => editor.destroy()
  }, [])

  useEffect(() => {
    const editor = view.current
    if (!editor || shown.current === value) return
    editor.dispatch({ changes: { from: 0, to: editor.state.doc.length, insert: value } })
  }, [value])
  useEffect(() => {
    view.current?.dispatch({ effects: changing.current.language.reconfigure(language) })
  }, [language])
  const changeAccess = useEffectEvent(() =>
    view.current?.dispatch({ effects: changing.current.access.reconfigure(access) }),
  )
  useEffect(() => {
    changeAccess()
  }, [readOnly])

  return <div ref={parent} {...props} style={{ ...colors, ...props.style }} />
}
