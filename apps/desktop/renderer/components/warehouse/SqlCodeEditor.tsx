import { autocompletion, closeCompletion, completionKeymap } from '@codemirror/autocomplete'
import { PostgreSQL, sql } from '@codemirror/lang-sql'
import { EditorView, keymap } from '@codemirror/view'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useMemo } from 'react'
import { CodeEditor } from '@/components/code-editor/CodeEditor'
import type { SchemaNamespace } from '@/lib/schema-namespace'

export interface SqlCodeEditorProps {
  value: string
  onChange: (text: string) => void
  onExecute?: () => void
  /** What completion offers beside the language's keywords. */
  schema?: SchemaNamespace
  placeholder?: string
  className?: string
}

export function SqlCodeEditor({ onExecute, schema, className, ...props }: SqlCodeEditorProps) {
  const language = useMemo(() => sql({ dialect: PostgreSQL, upperCaseKeywords: true, schema }), [schema])
  const stable = useStableCallbacks({ onExecute })
  const extensions = useMemo(() => {
    const run = () => {
      stable.onExecute?.()
      return !!stable.onExecute
    }
    return [keymap.of([{ key: 'Mod-Enter', run }, ...completionKeymap]), autocompletion({ icons: false })]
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
        if (editor) closeCompletion(editor)
      }}
      className={cn(
        'min-h-[110px] overflow-y-auto rounded-lg border border-border bg-background text-sm',
        className,
      )}
    />
  )
}
