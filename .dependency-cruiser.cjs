/** Each layer imports only what stands before it; a page imports nothing of Node. */
const LAYERS = [
  '^packages/core/',
  '^packages/shared/',
  '^packages/(session-tools-core|messaging-gateway|ui)/',
  '^packages/server-core/',
  '^apps/desktop/shell/',
  '^apps/desktop/transport/',
  '^apps/desktop/bridge/',
  '^apps/desktop/main/',
]

/** The same within the page, but for tests. */
const PAGE_LAYERS = [
  'lib',
  'event-processor',
  'atoms',
  'operations',
  'contexts',
  'hooks',
  'navigation',
  'actions',
  'components',
  'pages',
  'app',
  'main',
  'playground',
]

/**
 * Matches a built-in module by its whole name, with or without the `node:` prefix. The closing
 * `(/|$)` lets `fs` and `fs/promises` match, but not a package such as `fs-extra`, whose name only
 * begins alike. Being anchored at the start, it also leaves alone a file of the repository that
 * has `path` or `url` further along in its path. Only the names listed here count, so
 * `pages-without-node` is as strict as this list.
 */
const NODE_MODULES =
  '^(node:)?(assert|buffer|child_process|crypto|events|fs|http|https|module|net|os|path|process|readline|stream|timers|tls|tty|url|util|v8|vm|worker_threads|zlib)(/|$)'

// The layer rules are made from the arrays: entry i may not import any entry after it, so
// `layer-6` keeps the bridge from importing main, and the last entry needs no rule. Moving an
// entry changes what its neighbours may import. `no-cycles` reports a cycle only if none of its
// steps is a type-only import, while `tsPreCompilationDeps` makes type imports count for the
// layers. In `middle-packages-apart`, `$1` is the package that `from` matched, so `ui` may import
// itself but not its two siblings. Rules with `reachable` follow imports through other files too.
module.exports = {
  forbidden: [
    {
      name: 'no-cycles',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['type-only'] } },
    },
    ...LAYERS.slice(0, -1).map((layer, i) => ({
      name: `layer-${i}`,
      comment: 'A lower layer must not import a higher one.',
      severity: 'error',
      from: { path: layer, pathNot: '\\.test\\.tsx?$' },
      to: { path: LAYERS.slice(i + 1).join('|') },
    })),
    ...PAGE_LAYERS.slice(0, -1).map((layer, i) => ({
      name: `page-${layer}`,
      comment: 'A lower folder of the page must not import a higher one.',
      severity: 'error',
      from: { path: `^apps/desktop/renderer/${layer}/`, pathNot: '\\.test\\.tsx?$' },
      to: { path: `^apps/desktop/renderer/(${PAGE_LAYERS.slice(i + 1).join('|')})/` },
    })),
    {
      name: 'page-beside-the-main-process',
      comment: 'They reach each other through the bridge only; what both know stands in lower layers.',
      severity: 'error',
      from: { path: '^apps/desktop/renderer/', pathNot: '\\.test\\.tsx?$' },
      to: { path: '^apps/desktop/(bridge|main)/' },
    },
    {
      name: 'page-on-top',
      severity: 'error',
      from: { path: '^(packages|apps/desktop/(shell|transport|bridge|main))/', pathNot: '\\.test\\.tsx?$' },
      to: { path: '^apps/desktop/renderer/(?!lib/)' },
    },
    {
      name: 'middle-packages-apart',
      severity: 'error',
      from: { path: '^packages/(session-tools-core|messaging-gateway|ui)/' },
      to: { path: '^packages/(session-tools-core|messaging-gateway|ui)/', pathNot: '^packages/$1/' },
    },
    {
      name: 'pages-without-node',
      comment: 'Code of the pages runs in a browser: no module that it reaches may import Node.',
      severity: 'error',
      from: { path: '^(packages/ui|apps/desktop/renderer)/', pathNot: '\\.test\\.tsx?$' },
      to: { path: NODE_MODULES, reachable: true },
    },
    {
      name: 'script-before-pages-is-small',
      comment:
        'It runs anew in each page and frame, before anything is seen there: the texts are not for it.',
      severity: 'error',
      from: { path: '^apps/desktop/bridge/bootstrap\\.ts$' },
      to: { path: '^packages/shared/src/i18n/languages\\.ts$', reachable: true },
    },
    {
      name: 'engine-stands-alone',
      comment: 'The engine is a separate program.',
      severity: 'error',
      from: { path: '^engine(-channels)?/' },
      to: { path: '^(apps/|packages/(?!core/|shared/))' },
    },
    {
      name: 'channels-apart-from-engine',
      comment: 'The engine starts the channels; they reach it through its protocol only.',
      severity: 'error',
      from: { path: '^engine-channels/' },
      to: { path: '^engine/' },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsConfig: { fileName: 'tsconfig.json' },
    tsPreCompilationDeps: true,
    enhancedResolveOptions: { exportsFields: ['exports'], conditionNames: ['import', 'default'] },
  },
}
