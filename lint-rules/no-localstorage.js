/*
 * Warns where code reaches for the browser's localStorage, written bare or as window.localStorage.
 * A selector hands over identifiers of that name; the visitor then drops type positions, plain
 * property keys and members of other objects before it chooses the node to report.
 */
import { isMemberOf } from './syntax.js'

export default {
  meta: {
    type: 'suggestion',
    docs: {
      description: "Settings live in files, where a page's storage can't lose them",
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      noLocalStorage:
        'Avoid localStorage in Orvan Code. Store settings in ~/.lumet-dadud/preferences.json using window.desktopApi.readPreferences() and writePreferences(), whose module is packages/shared/src/config/preferences.',
    },
    schema: [],
  },
  create(context) {
    const report = (node) => context.report({ node, messageId: 'noLocalStorage' })
    return {
      'Identifier[name="localStorage"]'(node) {
        let storage = node
        const { parent } = node
        if (parent.type.startsWith('TS')) return
        if (parent.type === 'MemberExpression' && parent.property === node && !parent.computed) {
          // A member of that name of anything else is something else.
          if (!isMemberOf(parent, 'window', 'localStorage')) return
          storage = parent
        } else if (parent.type === 'Property' && parent.key === node && !parent.computed) return
        // `localStorage.getItem(k)` and `window.localStorage.getItem(k)` are marked up to and
        // including getItem. In `const s = localStorage` nothing is read from it, so the
        // identifier alone is marked.
        const use = storage.parent
        if (use.type === 'MemberExpression' && use.object === storage) report(use)
        else report(node)
      },
    }
  },
}
