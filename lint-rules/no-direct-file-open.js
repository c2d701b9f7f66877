/*
 * Reports calls of desktopApi.openFile that are reached through another object, as in
 * window.desktopApi.openFile(path), so that files go through the link interceptor first. The files
 * that do the opening are exempt.
 */
import { baseName, memberName } from './syntax.js'

const OPENERS = ['App.tsx', 'useLinkInterceptor.ts']

export default {
  meta: {
    type: 'problem',
    docs: {
      description: 'Files are shown in the app first, if it can show them',
      category: 'Best Practices',
      recommended: true,
    },
    messages: {
      noDirectFileOpen:
        'Use onOpenFile from AppShellContext or PlatformContext instead of calling window.desktopApi.openFile() directly. This ensures the link interceptor can show in-app previews for supported file types.',
    },
    schema: [],
  },
  create(context) {
    if (OPENERS.includes(baseName(context.filename))) return {}
    return {
      CallExpression(node) {
        // A bare desktopApi.openFile(path) passes, since there desktopApi is a plain name and not
        // a member of something.
        if (memberName(node.callee) === 'openFile' && memberName(node.callee.object) === 'desktopApi')
          context.report({ node, messageId: 'noDirectFileOpen' })
      },
    }
  },
}
