/*
 * Reports string tests such as path.startsWith(folder + '/'), which fail where paths are separated
 * by the other slash.
 */
import { memberName } from './syntax.js'

const TESTS = ['startsWith', 'endsWith', 'includes']

export default {
  meta: {
    type: 'problem',
    docs: {
      description: 'Whether a path lies in a folder is asked the same way on all platforms',
      category: 'Cross-Platform',
      recommended: true,
    },
    messages: {
      hardcodedSeparator:
        "Avoid hardcoded '/' or '\\\\' in path operations - this breaks on Windows/Unix. Use pathStartsWith() from @lumet/shared/utils/paths, or path.sep in main-process code.",
    },
    schema: [],
  },
  create(context) {
    // Only the right end of a sum counts: folder + '/' matches, '/' + folder does not. In a + b +
    // '/' the outermost sum still ends in the slash. Template strings are another node type and
    // pass.
    const endsInSeparator = ({ type, operator, right }) =>
      type === 'BinaryExpression' && operator === '+' && (right.value === '/' || right.value === '\\')
    return {
      CallExpression(node) {
        if (!TESTS.includes(memberName(node.callee))) return
        for (const argument of node.arguments.filter(endsInSeparator))
          context.report({ node: argument, messageId: 'hardcodedSeparator' })
      },
    }
  },
}
