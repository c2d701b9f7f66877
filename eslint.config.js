/*
 * Sets the lint rules for the whole repository as a list of entries, which ESLint reads from top
 * to bottom. The type-checked base comes first, then the house rules for pages, then entries that
 * loosen or narrow rules for certain paths. Where several entries match a file, the later one
 * decides, so an exception has to stand below the entry it changes.
 */
import reactHooks from 'eslint-plugin-react-hooks'
import tseslint from 'typescript-eslint'
import { plugins, rules } from './lint-rules/plugins.js'

/**
 * The house rules, with their plugins, are switched on for these paths alone; the entries below
 * that turn one of them off take effect inside this set.
 */
const PAGES = ['apps/desktop/**/*.{ts,tsx}', 'packages/ui/**/*.{ts,tsx}']

/**
 * ESLint replaces the options of a rule that is set again and does not merge them. A non-test file
 * in apps/desktop/main therefore gets only the backend pattern of no-restricted-imports, not the
 * one about hotkey libraries. The first entry has nothing but ignores, which makes them hold for
 * all entries. The last one takes the type-aware rules away from plain JavaScript and has to stay
 * behind those that set them.
 */
export default tseslint.config(
  { ignores: ['**/dist/**', '**/node_modules/**', 'vendor/**', 'build/**', 'lint-rules/**'] },
  ...tseslint.configs.recommendedTypeChecked,
  {
    languageOptions: { parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname } },
    linterOptions: { reportUnusedDisableDirectives: 'error' },
    rules: {
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-unsafe-assignment': 'off',
      '@typescript-eslint/no-unsafe-member-access': 'off',
      '@typescript-eslint/require-await': 'off',
      '@typescript-eslint/restrict-template-expressions': 'off',
      '@typescript-eslint/no-empty-object-type': 'off',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: PAGES,
    plugins: { 'react-hooks': reactHooks, ...plugins },
    rules: {
      'react-hooks/rules-of-hooks': 'error',
      'react-hooks/exhaustive-deps': 'error',
      ...rules,
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: ['react-hotkeys-hook', 'hotkeys-js', 'tinykeys', 'mousetrap'],
              message: 'Use useAction from @/actions instead. See actions/index',
            },
          ],
        },
      ],
    },
  },
  {
    // What a page itself remembers is no setting.
    files: [
      'apps/desktop/bridge/{draft-writer,first-colours}.ts',
      'apps/desktop/renderer/{lib/storage,playground}/**',
      'apps/desktop/renderer/pages/ontology/{use-completeness,ontology-page.test}.ts',
    ],
    rules: { 'lumet-dadud/no-localstorage': 'off' },
  },
  {
    files: [
      '**/{sortable-list,browser-pane-manager,browser-live-fx,KeyboardShortcutsDialog}.{ts,tsx}',
      '**/playground/**',
    ],
    rules: { 'lumet-styles/no-nonstandard-shadows': 'off' },
  },
  {
    files: ['apps/desktop/main/**', 'packages/server-core/**'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: ['@lumet/shared/dadud/backend/orvan-dadud'],
              message: 'Use backend factory APIs from @lumet/shared/dadud/backend instead.',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['packages/server-core/src/services/models/model-fetchers.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: 'CallExpression[callee.name="fetch"]',
          message:
            'Never call a provider from here. Delegate to fetchBackendModels() from @lumet/shared/dadud/backend.',
        },
      ],
    },
  },
  { files: ['**/*.{js,mjs,cjs}'], ...tseslint.configs.disableTypeChecked },
)
