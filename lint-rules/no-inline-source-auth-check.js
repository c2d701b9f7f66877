/*
 * Reports reads of isAuthenticated on a config that is itself a member, as in
 * s.config.isAuthenticated, since one shared function is to decide whether a source is usable.
 */
import { baseName, memberName } from './syntax.js'

/** Those that decide it, and those that store it. */
const OWNERS = ['source-lookup.ts', 'source-credentials.ts', 'server-builder.ts']

export default {
  meta: {
    type: 'suggestion',
    docs: {
      description: 'One function decides whether a source can be used',
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      useIsSourceUsable:
        'Do not check source.config.isAuthenticated directly. Use isSourceUsable() from @lumet/shared/sources/source-lookup: direct checks often miss sources with authType "none", which count as authenticated.',
    },
    schema: [],
  },
  create(context) {
    // The base name has to match exactly, in whichever folder the file lies; a new file that
    // stores this state has to be added to the list.
    if (OWNERS.includes(baseName(context.filename))) return {}
    return {
      MemberExpression(node) {
        if (memberName(node) === 'isAuthenticated' && memberName(node.object) === 'config')
          context.report({ node, messageId: 'useIsSourceUsable' })
      },
    }
  },
}
