import { bidiIsolates } from '@codemirror/language'
import { closeCompletion, completionKeymap } from '@codemirror/autocomplete'
import { EditorView, keymap } from '@codemirror/view'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useMemo } from 'react'
import { CodeEditor } from '@/components/code-editor/CodeEditor'
import type { SchemaNamespace } from '@/lib/warehouse/schema-namespace'
import { errorMark } from './error-mark'
import { sqlCompletion, sqlWith } from './sql-completion'

export interface SqlCodeEditorProps {
  value: string
  onChange: (text: string) => void
  onExecute?: () => void
  /** What completion offers beside the language's keywords. */
  schema?: SchemaNamespace
  /** Where the database found the text wrong. */
  errorPlace?: number
  placeholder?: string
  className?: string
}

const TAB_LEAVES_MS = 2000

/** As high as the box, so that a click anywhere in it sets the cursor. */
const FILLING = EditorView.theme({ '.cm-content': { minHeight: '108px' } })

/** Also where they are Arabic or Hebrew. */
const VALUES_IN_ORDER = bidiIsolates()

export function SqlCodeEditor({ onExecute, schema, errorPlace, className, ...props }: SqlCodeEditorProps) {
  const sql = useMemo(() => sqlWith(schema), [schema])
  const language = useMemo(
    () => (errorPlace === undefined ? sql : [sql, errorMark(errorPlace)]),
    [sql, errorPlace],
  )
  const stable = useStableCallbacks({ onExecute })
  const extensions = useMemo(() => {
    const run = (editor: EditorView) => {
      closeCompletion(editor)
      stable.onExecute?.()
      return !!stable.onExecute
    }
    return [
      keymap.of([{ key: 'Mod-Enter', run }, ...completionKeymap]),
      sqlCompletion,
      FILLING,
      VALUES_IN_ORDER,
    ]
  }, [stable])
  return (
    <CodeEditor
      {...props}
      label="SQL"
      language={language}
      extensions={extensions}
      // A dialog around the editor takes this key for itself, and the editor would not hear it.
      onKeyDown={({ key, currentTarget }) => {
        const editor = key === 'Escape' && EditorView.findFromDOM(currentTarget)
        // Tab indents, but right after this key it leads out.
        if (editor && !closeCompletion(editor)) editor.setTabFocusMode(TAB_LEAVES_MS)
      }}
      className={cn(
        'min-h-[110px] overflow-y-auto rounded-lg border border-border bg-background text-sm',
        className,
      )}
    />
  )
}
