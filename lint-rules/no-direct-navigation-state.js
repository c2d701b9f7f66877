/**
 * Lets AppShell.tsx call setSidebarMode only from within the function or variable of this name, so
 * that the sidebar changes through navigation. Renaming the handler there means changing it here
 * too.
 */
const OWNER = 'handleSidebarNavigate'

export default {
  meta: {
    type: 'problem',
    docs: {
      description: 'The sidebar follows the address, never the other way round',
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      noDirectCall:
        "Do not call 'setSidebarMode()' directly. Use navigate(routes.xxx()) instead to ensure URL consistency, history tracking, and auto-selection. Only the handleSidebarNavigate event listener should call setSidebarMode.",
    },
    schema: [],
  },
  create(context) {
    if (!context.filename.includes('AppShell.tsx')) return {}
    const isOwner = ({ type, id }) =>
      (type === 'VariableDeclarator' || type === 'FunctionDeclaration') && id?.name === OWNER
    return {
      'CallExpression[callee.name="setSidebarMode"]'(node) {
        // All enclosing nodes are searched, not just the nearest function, so a call in a callback
        // such as wrap(() => setSidebarMode(1)) still counts as the owner's.
        if (!context.sourceCode.getAncestors(node).some(isOwner))
          context.report({ node, messageId: 'noDirectCall' })
      },
    }
  },
}
