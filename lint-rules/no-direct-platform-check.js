/*
 * Reports reads of navigator.platform outside the file that tells the platforms apart.
 */
import { isMemberOf } from './syntax.js'

export default {
  meta: {
    type: 'problem',
    docs: {
      description: 'One place tells the platforms apart',
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      noDirectAccess:
        "Don't access 'navigator.platform' directly. Import from '@/lib/platform' instead: { isMac, isWindows, isLinux, PATH_SEP }",
    },
    schema: [],
  },
  create(context) {
    // The text may stand anywhere in the path, so src/lib/platform.ts is exempt, and so is any
    // path that contains platform.ts.
    if (context.filename.includes('platform.ts')) return {}
    return {
      MemberExpression(node) {
        if (isMemberOf(node, 'navigator', 'platform')) context.report({ node, messageId: 'noDirectAccess' })
      },
    }
  },
}
