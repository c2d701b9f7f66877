/*
 * Reports fixed zIndex values in object literals, in defaults and in assignments to a style, so
 * that stacking follows the shared tokens. All three ways lead to the same check of the value.
 */
import { memberName, plainText, propertyKey } from './syntax.js'

const KEYWORDS = ['auto', 'inherit', 'initial', 'unset', 'revert', 'revert-layer']

/**
 * 50 and '400' count as hardcoded; 'AUTO ' is trimmed and lowercased to a keyword and passes, as
 * does text with var(--z-. Where there is no plain text, as for TOP or i + 1, nothing is reported.
 */
function isHardcoded(node) {
  if (node.type === 'Literal' && typeof node.value === 'number') return true
  const text = plainText(node)?.trim().toLowerCase()
  return text !== undefined && !text.includes('var(--z-') && !KEYWORDS.includes(text)
}

export default {
  meta: {
    type: 'suggestion',
    docs: {
      description: 'What stands above what is told in one scale',
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      noHardcodedZIndex:
        'Avoid hardcoded zIndex values. Use z-index tokens like var(--z-floating-menu, 400), the z-* utility classes, or a named constant.',
    },
    schema: [],
  },
  create(context) {
    const check = (node) => {
      if (isHardcoded(node)) context.report({ node, messageId: 'noHardcodedZIndex' })
    }
    return {
      Property(node) {
        // In a destructuring pattern the parent is no ObjectExpression; a default there, as in {
        // zIndex = 50 }, is caught by the selector below.
        if (node.parent.type === 'ObjectExpression' && propertyKey(node) === 'zIndex') check(node.value)
      },
      'AssignmentPattern[left.name="zIndex"]': (node) => check(node.right),
      AssignmentExpression({ left, right }) {
        if (memberName(left) === 'zIndex' && memberName(left.object) === 'style') check(right)
      },
    }
  },
}
