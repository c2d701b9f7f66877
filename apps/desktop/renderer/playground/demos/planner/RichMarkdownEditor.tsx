/*
 * Turns markdown into an editable document and hands markdown back after each change. It is a
 * default export because React's lazy, through which TaskInspector loads it, needs one.
 */
import { EditorContent, useEditor } from '@tiptap/react'
import 'katex/dist/katex.min.css'
import { createMarkdownExtensions } from './markdown-extensions'
import './rich-markdown-editor.css'

interface RichMarkdownEditorProps {
  /** Read once: another text needs another editor. */
  content: string
  onUpdate: (markdown: string) => void
  placeholder?: string
}

/** Markdown that is written as it will look. */
export default function RichMarkdownEditor({ content, onUpdate, placeholder }: RichMarkdownEditorProps) {
  const editor = useEditor({
    extensions: createMarkdownExtensions(placeholder),
    content,
    contentType: 'markdown',
    editorProps: { attributes: { class: 'markdown min-h-24 outline-none', 'aria-label': 'Notes' } },
    // Hands over the whole text, not just the edited part, so the receiver can replace what it
    // holds.
    onUpdate: ({ editor }) => onUpdate(editor.getMarkdown()),
  })
  return <EditorContent editor={editor} className="rich-markdown-editor" />
}
