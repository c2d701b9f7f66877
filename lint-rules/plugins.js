/*
 * Gathers the lint rules under their plugin prefixes and sets how strictly each is enforced. The
 * two exports are tied together by text alone: a key in rules is a prefix from plugins, a slash
 * and a rule name under that prefix, so a renaming has to be made in both.
 */
import noDirectFileOpen from './no-direct-file-open.js'
import noDirectNavigationState from './no-direct-navigation-state.js'
import noDirectPlatformCheck from './no-direct-platform-check.js'
import noHardcodedPathSeparator from './no-hardcoded-path-separator.js'
import noHardcodedZIndex from './no-hardcoded-z-index.js'
import noInlineSourceAuthCheck from './no-inline-source-auth-check.js'
import noLocalStorage from './no-localstorage.js'
import noNonstandardShadows, { DEFAULT_CLASSES } from './no-nonstandard-shadows.js'

/** The app's own rules, by the names that come before theirs. */
export const plugins = {
  'lumet-dadud': {
    rules: { 'no-direct-navigation-state': noDirectNavigationState, 'no-localstorage': noLocalStorage },
  },
  'lumet-platform': { rules: { 'no-direct-platform-check': noDirectPlatformCheck } },
  'lumet-paths': { rules: { 'no-hardcoded-path-separator': noHardcodedPathSeparator } },
  'lumet-links': { rules: { 'no-direct-file-open': noDirectFileOpen } },
  'lumet-sources': { rules: { 'no-inline-source-auth-check': noInlineSourceAuthCheck } },
  'lumet-styles': {
    rules: { 'no-hardcoded-z-index': noHardcodedZIndex, 'no-nonstandard-shadows': noNonstandardShadows },
  },
}

/**
 * The defaults are spread into allowedClasses because that option takes the place of the rule's
 * own list; with shadow-xs alone, shadow-minimal would be reported. An 'error' makes ESLint's run
 * fail, a 'warn' does so only under a limit on warnings.
 */
export const rules = {
  'lumet-dadud/no-direct-navigation-state': 'error',
  'lumet-dadud/no-localstorage': 'warn',
  'lumet-platform/no-direct-platform-check': 'error',
  'lumet-paths/no-hardcoded-path-separator': 'warn',
  'lumet-links/no-direct-file-open': 'error',
  'lumet-sources/no-inline-source-auth-check': 'error',
  'lumet-styles/no-hardcoded-z-index': 'error',
  'lumet-styles/no-nonstandard-shadows': [
    'error',
    {
      allowedClasses: [...DEFAULT_CLASSES, 'shadow-xs'],
      allowInlineNone: true,
    },
  ],
}
