/*
 * Runs the house rules over short pieces of code and compares the names of the rules that report.
 * The table covers what breaks a rule and what comes close to it but may stay; the tests below it
 * cover exemptions by file name and a rule's option. Code is only parsed, never run, so undeclared
 * names in the samples do no harm.
 */
import { Linter } from 'eslint'
import tseslint from 'typescript-eslint'
import { expect, test } from 'vitest'
import { plugins, rules } from './plugins.js'

/** The names of the rules that the code breaks, one for each report. */
function lint(code, filename = 'x.tsx', changed = {}) {
  // What is in changed is spread last and so wins over the default setting of the same rule. The
  // parser gets no project, so rules that need type information could not run here.
  const config = {
    files: ['**/*.tsx', '**/*.ts'],
    languageOptions: { parser: tseslint.parser, parserOptions: { ecmaFeatures: { jsx: true } } },
    plugins,
    rules: { ...rules, ...changed },
  }
  const reports = new Linter().verify(code, [config], { filename })
  // An ID such as 'lumet-styles/no-nonstandard-shadows' becomes 'no-nonstandard-shadows'. A syntax
  // error has no rule ID; its message takes the place of the name, so a broken sample fails
  // instead of passing as clean.
  return reports.map(({ ruleId, message }) => ruleId?.split('/')[1] ?? message)
}

const Z = 'no-hardcoded-z-index'
const SHADOW = 'no-nonstandard-shadows'
const STORAGE = 'no-localstorage'
const SEPARATOR = 'no-hardcoded-path-separator'

// Each row holds code and one name per report, so a sample with three bad values expects the name
// three times. An empty list marks a near miss that has to stay allowed.
test.each([
  ['function F({ zIndex = 50 }) {}', [Z]],
  ['const { zIndex = 50 } = props', [Z]],
  ["const { zIndex = 'var(--z-floating-menu, 400)' } = props", []],
  ["a = { zIndex: 0 }; b = { 'zIndex': '400' }; el.style.zIndex = 9999", [Z, Z, Z]],
  ["a = { zIndex: 'calc(var(--z-panel) + 1)' }; b = { zIndex: TOP }; c = { zIndex: i + 1 }", []],
  ["a = { zIndex: 'AUTO ' }; b = { zIndex: `revert-layer` }", []],

  ["a = 'shadow-minimal hover:shadow-middle'; b = '--shadow-color'", []],
  ["a = 'p-1 shadow-md'", [SHADOW]],
  ["a = 'shadow-[0_1px_2px_red] shadow-lg'", [SHADOW, SHADOW]],
  ["a = { boxShadow: ' None ' }", []],
  ["a = { boxShadow: '0 0 1px' }; el.style.boxShadow = value", [SHADOW, SHADOW]],

  ["localStorage.getItem('a')", [STORAGE]],
  ["window.localStorage.getItem('a')", [STORAGE]],
  ['use(localStorage); use(window.localStorage)', [STORAGE, STORAGE]],
  ['a = { localStorage: 1 }; other.localStorage', []],

  ["path.startsWith(folder + '/')", [SEPARATOR]],
  ["path.startsWith('/' + folder); path.startsWith(`${folder}/`); startsWith(folder + '/')", []],

  ['navigator.platform', ['no-direct-platform-check']],
  ['window.navigator.platform', []],
  ['window.desktopApi.openFile(path)', ['no-direct-file-open']],
  ['desktopApi.openFile(path)', []],
  ['s.config.isAuthenticated', ['no-inline-source-auth-check']],
  ['s.isAuthenticated; config.isAuthenticated', []],
])('%s', (code, reports) => {
  expect(lint(code)).toEqual(reports)
})

test('what a rule protects may be done where it belongs', () => {
  expect(lint('navigator.platform', 'src/lib/platform.ts')).toEqual([])
  expect(lint('window.desktopApi.openFile(path)', 'src/App.tsx')).toEqual([])
  // The first call lies within the variable handleSidebarNavigate, though inside a callback given
  // to wrap, and is allowed. Only the second is reported, and in Other.tsx neither.
  const shell = `const handleSidebarNavigate = wrap(() => setSidebarMode(1)); const other = () => setSidebarMode(2)`
  expect(lint(shell, 'src/AppShell.tsx')).toEqual(['no-direct-navigation-state'])
  expect(lint(shell, 'src/Other.tsx')).toEqual([])
})

test('inline shadows can be forbidden altogether', () => {
  // By default the table lets an inline 'none' pass; this option alone makes it a report.
  const strict = { 'lumet-styles/no-nonstandard-shadows': ['error', { allowInlineNone: false }] }
  expect(lint("a = { boxShadow: 'none' }", 'x.tsx', strict)).toEqual([SHADOW])
})
