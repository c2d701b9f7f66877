import { Image } from '@tiptap/extension-image'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { BlockMath, InlineMath } from '@tiptap/extension-mathematics'
import { TableKit } from '@tiptap/extension-table'
import { Placeholder } from '@tiptap/extensions'
import { Markdown } from '@tiptap/markdown'
import { Node } from '@tiptap/react'
import StarterKit from '@tiptap/starter-kit'

const katexOptions = { throwOnError: false }

/** As in answers: two signs, so that prices stay prices. */
const InlineFormula = InlineMath.extend({
  renderMarkdown: (node) => `$$${node.attrs?.latex}$$`,
  markdownTokenizer: {
    name: 'inlineMath',
    level: 'inline',
    start: (text: string) => text.indexOf('$$'),
    tokenize(text: string) {
      const [raw, latex] = /^\$\$([^$\n]+)\$\$/.exec(text) ?? []
      return raw ? { type: 'inlineMath', raw, latex } : undefined
    },
  },
})

/** On lines of its own. What begins a sentence is no block. */
const BlockFormula = BlockMath.extend({
  markdownTokenizer: {
    name: 'blockMath',
    level: 'block',
    start: (text: string) => text.search(/^\$\$\n/m),
    tokenize(text: string) {
      const [raw, latex] = /^\$\$\n([^$]+?)\n\$\$(?:\n+|$)/.exec(text) ?? []
      return raw ? { type: 'blockMath', raw, latex } : undefined
    },
  },
})

/** A picture by itself stands in a paragraph, too. Outside of one, nothing could be written beside it. */
const Kit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map((extension) => {
      if (!(extension instanceof Node) || extension.name !== 'paragraph') return extension
      return extension.extend({
        parseMarkdown(token, helpers) {
          const { tokens = [] } = token
          return tokens.length === 1 && tokens[0]?.type === 'image'
            ? helpers.createNode('paragraph', undefined, helpers.parseInline(tokens))
            : (this.parent?.(token, helpers) ?? [])
        },
      })
    })
  },
})

/** All that notes may hold: an editor that doesn't know a thing takes it away at the first key. */
export const createMarkdownExtensions = (placeholder?: string) => [
  Kit.configure({ link: { openOnClick: false } }),
  Markdown,
  TableKit,
  TaskList,
  TaskItem.configure({ nested: true }),
  Image.configure({ inline: true, allowBase64: true }),
  InlineFormula.configure({ katexOptions }),
  BlockFormula.configure({ katexOptions: { ...katexOptions, displayMode: true } }),
  Placeholder.configure({ placeholder }),
]
