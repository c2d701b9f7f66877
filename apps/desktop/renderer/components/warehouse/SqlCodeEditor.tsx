import { autocompletion, closeCompletion, completionKeymap } from '@codemirror/autocomplete'
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands'
import { PostgreSQL, sql } from '@codemirror/lang-sql'
import { syntaxHighlighting } from '@codemirror/language'
import { Compartment, EditorState } from '@codemirror/state'
import { EditorView, keymap, placeholder as placeholderText } from '@codemirror/view'
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useEffectEvent, useRef } from 'react'
import type { SchemaNamespace } from '@/lib/schema-namespace'
import { editorLooks, sqlHighlight } from './sql-editor-looks'

export interface SqlCodeEditorProps {
  value: string
  onChange: (text: string) => void
  onExecute?: () => void
  /** What completion offers beside the language's keywords. */
  schema?: SchemaNamespace
  placeholder?: string
  className?: string
}

const language = new Compartment()

function sqlWith(schema?: SchemaNamespace) {
  return sql({ dialect: PostgreSQL, upperCaseKeywords: true, schema })
}

export function SqlCodeEditor({
  value,
  onChange,
  onExecute,
  schema,
  placeholder = '',
  className,
}: SqlCodeEditorProps) {
  const parent = useRef<HTMLDivElement>(null)
  const view = useRef<EditorView>(undefined)
  const change = useEffectEvent(onChange)
  const execute = useEffectEvent(() => onExecute?.())
  const create = useEffectEvent(() => {
    const run = {
      key: 'Mod-Enter',
      run: () => {
        execute()
        return true
      },
    }
    return new EditorView({
      parent: parent.current!,
      state: EditorState.create({
        doc: value,
        extensions: [
          keymap.of([
            ...(onExecute ? [run] : []),
            ...completionKeymap,
            ...defaultKeymap,
            ...historyKeymap,
            indentWithTab,
          ]),
          history(),
          autocompletion({ icons: false }),
          language.of(sqlWith(schema)),
          syntaxHighlighting(sqlHighlight),
          EditorView.lineWrapping,
          EditorView.contentAttributes.of({ 'aria-label': 'SQL' }),
          placeholderText(placeholder),
          editorLooks,
          EditorView.updateListener.of((update) => {
            if (update.docChanged) change(update.state.doc.toString())
          }),
        ],
      }),
    })
  })

  useEffect(() => {
    const editor = create()
    view.current = editor
    return () => editor.destroy()
  }, [])

  useEffect(() => {
    const editor = view.current
    if (!editor || editor.state.doc.toString() === value) return
    editor.dispatch({ changes: { from: 0, to: editor.state.doc.length, insert: value } })
  }, [value])

  useEffect(() => {
    if (schema) view.current?.dispatch({ effects: language.reconfigure(sqlWith(schema)) })
  }, [schema])

  return (
    <div
      ref={parent}
      // A dialog around the editor takes this key for itself, and the editor would not hear it.
      onKeyDown={({ key }) => {
        if (key === 'Escape' && view.current) closeCompletion(view.current)
      }}
      className={cn('overflow-y-auto rounded-lg border border-border bg-background', className)}
    />
  )
}
