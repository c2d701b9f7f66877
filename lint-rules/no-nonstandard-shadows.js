/*
 * Holds shadows to a list of approved utility classes. String literals and templates without
 * placeholders are searched for shadow classes wherever they stand, and a boxShadow set as an
 * object key or through a style member is reported unless options let a plain none pass.
 */
import { memberName, plainText, propertyKey } from './syntax.js'

export const DEFAULT_CLASSES = [
  'shadow-none',
  'shadow-minimal',
  'shadow-tinted',
  'shadow-thin',
  'shadow-middle',
  'shadow-strong',
  'shadow-panel-focused',
  'shadow-modal-small',
  'shadow-bottom-border',
  'shadow-bottom-border-thin',
]

export default {
  meta: {
    type: 'suggestion',
    docs: {
      description: 'All shadows come from one light',
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      disallowedClass:
        'Disallowed shadow class "{{className}}". Use approved shadow classes only: {{allowed}}.',
      disallowedInline:
        'Avoid inline boxShadow usage. Use approved shadow utility classes (for example shadow-minimal/shadow-modal-small).',
    },
    schema: [
      {
        type: 'object',
        properties: {
          allowedClasses: { type: 'array', items: { type: 'string' } },
          allowInlineNone: { type: 'boolean' },
        },
        additionalProperties: false,
      },
    ],
    defaultOptions: [{}],
  },
  create(context) {
    // meta.defaultOptions supplies the empty object at index 0 when a configuration passes no
    // options. A given allowedClasses replaces the default list and is not added to it.
    const { allowedClasses = DEFAULT_CLASSES, allowInlineNone = true } = context.options[0]
    const allowed = [...allowedClasses].sort().join(', ')

    const checkClasses = (node) => {
      // A name after a hyphen is a variable's, such as --shadow-color.
      for (const [className] of (plainText(node) ?? '').matchAll(/(?<!-)shadow-[^\s"'`]+/g)) {
        // The match runs to the next blank or quote and is compared whole: `hover:shadow-lg` is
        // looked up as shadow-lg, and `shadow-minimal/50` does not count as shadow-minimal.
        if (!allowedClasses.includes(className))
          context.report({ node, messageId: 'disallowedClass', data: { className, allowed } })
      }
    }
    const checkInline = (node) => {
      // A variable or a conditional has no plain text, so it counts as a real shadow.
      const isNone = plainText(node)?.trim().toLowerCase() === 'none'
      if (!isNone || !allowInlineNone) context.report({ node, messageId: 'disallowedInline' })
    }
    return {
      Literal: checkClasses,
      TemplateLiteral: checkClasses,
      Property(node) {
        if (propertyKey(node) === 'boxShadow') checkInline(node.value)
      },
      AssignmentExpression({ left, right }) {
        if (memberName(left) === 'boxShadow' && memberName(left.object) === 'style') checkInline(right)
      },
    }
  },
}
