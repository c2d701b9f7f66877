/*
 * Shows the fullscreen overlays for documents, code, diffs, terminal output, JSON, generic content
 * and tables inside the playground. Five overlays from the UI package are wrapped by `embedded`,
 * and the other two come ready-made from the demo previews. Sample texts are imported with `?raw`,
 * which makes the bundler deliver a file's content as a string, so nothing is loaded or run when a
 * preview opens. The variants combine these texts with titles, exit codes and errors, and
 * `mockData` supplies the main content where no control offers it. Line counts are computed from
 * the texts, so they follow when a sample is edited.
 */
import { CodePreviewOverlay } from '@lumet/ui/overlays/CodePreviewOverlay'
import { GenericOverlay } from '@lumet/ui/overlays/GenericOverlay'
import { JSONPreviewOverlay } from '@lumet/ui/overlays/JSONPreviewOverlay'
import { MultiDiffPreviewOverlay } from '@lumet/ui/overlays/MultiDiffPreviewOverlay'
import { TerminalPreviewOverlay } from '@lumet/ui/overlays/TerminalPreviewOverlay'
import {
  DataTableOverlayPlayground,
  DocumentFormattedMarkdownOverlayPlayground,
  embedded,
} from '../../demos/overlays/previews'
import { sampleMultiDiffChanges, sampleSingleChange } from '../../demos/overlays/sample-changes'
import { sampleJsonData, sampleNestedJsonData } from '../../demos/overlays/sample-data'
import authAnalysis from '../../demos/texts/auth-analysis.md?raw'
import authPlan from '../../demos/texts/auth-plan.md?raw'
import codeExamples from '../../demos/texts/code-examples.md?raw'
import failedDeployment from '../../demos/texts/failed-deployment.txt?raw'
import foundFiles from '../../demos/texts/found-files.txt?raw'
import foundLines from '../../demos/texts/found-lines.txt?raw'
import pipelineCode from '../../demos/texts/pipeline.py?raw'
import testRun from '../../demos/texts/test-run.txt?raw'
import tokensCode from '../../demos/texts/tokens.ts.txt?raw'
import webPage from '../../demos/texts/web-page.md?raw'
import { entry } from '../entry'
import { choice, flag, text } from '../prop-controls'

/**
 * These wrappers are made once, when the module loads. React tells components apart by identity,
 * so calling `embedded` during a render would yield a new type each time, and the overlay would be
 * mounted again with its state lost.
 */
const CodePreviewOverlayPlayground = embedded(CodePreviewOverlay)
const MultiDiffPreviewOverlayPlayground = embedded(MultiDiffPreviewOverlay)
const TerminalPreviewOverlayPlayground = embedded(TerminalPreviewOverlay)
const JSONPreviewOverlayPlayground = embedded(JSONPreviewOverlay)
const GenericOverlayPlayground = embedded(GenericOverlay)

/**
 * Counts lines without the end of the file: 'a\nb\n' is trimmed to 'a\nb' and gives 2, where a
 * plain split would give 3 because of the empty piece after the last break. Several blank lines at
 * the end are dropped in the same way, while blank lines in between count. An empty text still
 * gives 1, since `split` then returns a single empty piece.
 */
const countLines = (code: string) => code.trimEnd().split('\n').length
/**
 * The common base of the partial and the write variant and also the entry's mock data. The partial
 * variant spreads it first and then sets `content`, an order that matters: the other way round the
 * whole text would replace the excerpt.
 */
const TOKENS = { filePath: '/src/auth/tokens.ts', content: tokensCode }
const wholeFile = (filePath: string, content: string) => ({
  filePath,
  content,
  mode: 'read' as const,
  startLine: 1,
  totalLines: countLines(content),
  numLines: countLines(content),
})
const PART = { first: 15, last: 45 }

/** Longer than a line, as agents write them. */
const REFUSED_SCRIPT =
  "node -e \"const text = require('fs').readFileSync('packages/engine/dist/cli.js', 'utf8'); for (const match of [...text.matchAll(/.{0,150}allowlist.{0,150}/g)].slice(0, 5)) console.log(match[0])\""

/**
 * The entries share one pattern: a control for what is worth switching by hand, such as a mode or
 * a title, and variants for the larger content, which would be awkward to type in. Error states
 * are variants with an `error` text beside content that is empty or a mere placeholder, since a
 * failed call has no result to show. The messages keep their line breaks and backticks, so they
 * also show how an overlay copes with a long text of several paragraphs.
 */
export const fullscreenOverlayComponents = [
  entry({
    id: 'document-overlay',
    name: 'DocumentFormattedMarkdownOverlay',
    category: 'Fullscreen',
    description: 'Fullscreen document view for reading AI responses and plans',
    component: DocumentFormattedMarkdownOverlayPlayground,
    layout: 'top',
    props: [
      choice('variant', 'Style variant: response (default) or plan (shows header)', 'response', {
        Response: 'response',
        Plan: 'plan',
      }),
    ],
    variants: [
      {
        name: 'Response (Default)',
        description: 'Standard response view with commenting support',
        props: { content: authAnalysis, variant: 'response' },
      },
      {
        name: 'Plan Variant',
        description: 'Plan view with green header badge',
        props: { content: authPlan, variant: 'plan' },
      },
      {
        name: 'Short Content',
        description: 'Minimal content to test layout',
        props: {
          content:
            '# Quick Response\n\nThis is a short response to test the layout with minimal content.\n\nLooks good!',
          variant: 'response',
        },
      },
      {
        name: 'Code Heavy',
        description: 'Content with lots of code blocks',
        props: { content: codeExamples, variant: 'response' },
      },
    ],
    // Needed because `content` has no control: `variant` alone would leave the document without a
    // text. Each variant names its own content.
    mockData: () => ({ content: authAnalysis }),
  }),
  entry({
    id: 'code-preview-overlay',
    name: 'CodePreviewOverlay',
    category: 'Fullscreen',
    description: 'Syntax-highlighted code file preview (Read/Write tools)',
    component: CodePreviewOverlayPlayground,
    layout: 'top',
    props: [choice('mode', 'Display mode: read or write', 'read', { Read: 'read', Write: 'write' })],
    variants: [
      {
        name: 'TypeScript File (Read)',
        description: 'Reading a TypeScript source file',
        props: wholeFile('/src/auth/tokens.ts', tokensCode),
      },
      {
        name: 'Python File (Read)',
        description: 'Reading a Python ML pipeline',
        props: wholeFile('/src/ml/pipeline.py', pipelineCode),
      },
      {
        name: 'Partial Read (Lines 15-45)',
        description: 'Reading a subset of lines from a large file',
        props: {
          ...TOKENS,
          content: tokensCode
            .split('\n')
            .slice(PART.first - 1, PART.last)
            .join('\n'),
          startLine: PART.first,
          totalLines: countLines(tokensCode),
          numLines: PART.last - PART.first + 1,
        },
      },
      {
        name: 'Write Mode',
        description: 'Showing a file being written',
        props: { ...TOKENS, mode: 'write' },
      },
      {
        name: 'Read Failed',
        description: 'Error state when file read fails',
        props: {
          content: '',
          filePath: './apps/desktop/src/main/sessions.ts',
          error: `Bash command \`${REFUSED_SCRIPT}\` is not in the read-only allowlist.\n\nMatched: \`node -e \` (9 chars)\nFailed at: \`"const\` (position 9)\n\nPattern: Node.js version`,
        },
      },
    ],
    // Unlike the mock data of the other entries here, this returns the same object at each call,
    // so a consumer must not modify it. The variants wouldn't notice such a change, because they
    // copied the fields when the module loaded.
    mockData: () => TOKENS,
  }),
  entry({
    id: 'multi-diff-overlay',
    name: 'MultiDiffPreviewOverlay',
    category: 'Fullscreen',
    description: 'Multi-file diff preview with sidebar navigation (Edit/Write tools)',
    component: MultiDiffPreviewOverlayPlayground,
    layout: 'top',
    props: [flag('consolidated', 'Group changes by file path')],
    variants: [
      {
        name: 'Multiple Files (Ungrouped)',
        description: 'Several file changes shown individually',
        props: { changes: sampleMultiDiffChanges, consolidated: false },
      },
      {
        name: 'Multiple Files (Consolidated)',
        description: 'Changes grouped by file path',
        props: { changes: sampleMultiDiffChanges, consolidated: true },
      },
      {
        name: 'Single Edit',
        description: 'Single file change (no sidebar)',
        props: { changes: [sampleSingleChange] },
      },
      {
        name: 'Focused Change',
        description: 'Opens with a specific change focused',
        props: { changes: sampleMultiDiffChanges, focusedChangeId: 'change-3' },
      },
      {
        name: 'New File (Write)',
        description: 'A newly written file (no original)',
        props: { changes: sampleMultiDiffChanges.slice(2, 3) },
      },
    ],
    // Three of the variants pass this very array, and the new-file one holds a change object out
    // of it, so it has to be treated as read-only. That variant uses `slice(2, 3)` rather than an
    // index because `changes` takes a list: the call gives an array with just the third change.
    // The focused variant refers to a change by its id, so 'change-3' must remain the id of a
    // change in the sample data.
    mockData: () => ({ changes: sampleMultiDiffChanges }),
  }),
  entry({
    id: 'terminal-preview-overlay',
    name: 'TerminalPreviewOverlay',
    category: 'Fullscreen',
    description: 'Terminal output preview (Bash/Grep/Glob tools)',
    component: TerminalPreviewOverlayPlayground,
    layout: 'top',
    props: [
      choice('toolType', 'Tool type for display styling', 'bash', {
        Bash: 'bash',
        Grep: 'grep',
        Glob: 'glob',
      }),
    ],
    variants: [
      {
        name: 'Bash: Test Suite',
        description: 'npm test output with passing tests',
        props: {
          command: 'npm test',
          output: testRun,
          exitCode: 0,
          toolType: 'bash',
          description: 'Running the test suite',
        },
      },
      {
        name: 'Bash: Error',
        description: 'Failed deployment command',
        props: {
          command: 'npm run deploy',
          output: failedDeployment,
          exitCode: 1,
          toolType: 'bash',
          description: 'Deploy to production',
        },
      },
      {
        name: 'Grep: Search Results',
        description: 'Searching for class/function definitions',
        props: {
          command: 'grep "export class" src/auth/',
          output: foundLines,
          exitCode: 0,
          toolType: 'grep',
          description: 'Search for "export class" in src/auth/',
        },
      },
      {
        name: 'Glob: File Listing',
        description: 'Finding files matching a pattern',
        props: {
          command: 'glob "src/auth/**/*.ts"',
          output: foundFiles,
          exitCode: 0,
          toolType: 'glob',
          description: 'Find files matching "src/auth/**/*.ts"',
        },
      },
      {
        name: 'Command Failed (Error Banner)',
        description: 'Command blocked by permission system',
        props: {
          command: 'rm -rf /tmp/build-cache',
          output: '',
          exitCode: 1,
          toolType: 'bash',
          description: 'Clean build cache',
          error:
            'Bash command `rm -rf /tmp/build-cache` is not in the read-only allowlist.\n\nMatched: `rm` (2 chars)\nFailed at: ` ` (position 2)\n\nPattern: Remove files\n\nSwitch to Ask before edits, Edit automatically, or YOLO (SHIFT+TAB) to run it.',
        },
      },
      {
        name: 'Colored output',
        props: {
          command: 'npx vitest run',
          output:
            '\x1b[32m✓\x1b[0m src/auth/tokens.test.ts (5 tests) 12ms\n\x1b[31m✗\x1b[0m src/auth/oauth.test.ts (3 tests) 9ms',
          exitCode: 1,
        },
      },
    ],
    // Leaves out `toolType`, which has a control with 'bash' as its default. The exit codes of the
    // variants follow the shell's convention: 0 for success, anything else for failure, so the
    // refused command and the failing test run both carry 1. The colored variant holds real
    // terminal escape sequences, where `[32m` switches to green, `[31m` to red and `[0m` back to
    // normal. It shows what becomes of output that a program has colored itself.
    mockData: () => ({
      command: 'npm test',
      output: testRun,
      exitCode: 0,
      description: 'Running tests',
    }),
  }),
  entry({
    id: 'json-preview-overlay',
    name: 'JSONPreviewOverlay',
    category: 'Fullscreen',
    description: 'Interactive JSON tree viewer with expand/collapse',
    component: JSONPreviewOverlayPlayground,
    layout: 'top',
    props: [text('title', 'Title shown in header', 'JSON Result', 'e.g., API Response')],
    variants: [
      {
        name: 'Complex Object',
        description: 'Deeply nested user/org data',
        props: { data: sampleJsonData, title: 'User Profile' },
      },
      {
        name: 'API Response',
        description: 'Typical paginated API response',
        props: { data: sampleNestedJsonData, title: 'Search Results' },
      },
      {
        name: 'Simple Array',
        description: 'Array of simple objects',
        props: {
          data: [
            { id: 1, name: 'Alpha', status: 'active' },
            { id: 2, name: 'Beta', status: 'pending' },
            { id: 3, name: 'Gamma', status: 'inactive' },
          ],
          title: 'Items List',
        },
      },
      {
        name: 'Minimal',
        description: 'Small JSON payload',
        props: { data: { success: true, message: 'Operation completed', count: 42 }, title: 'Status' },
      },
      {
        name: 'Parse Error',
        description: 'Error state when JSON parsing fails',
        props: {
          data: {},
          title: 'API Response',
          error:
            "Unexpected token '<' at position 0. The server returned HTML instead of JSON.\n\nResponse starts with: <!DOCTYPE html><html><head><title>502 Bad Gateway</title>...",
        },
      },
      { name: 'JSON in a text', props: { data: { answer: '{"rows": [[1, 2], [3, 4]]}' }, title: 'Query' } },
    ],
    // Gives the tree its data, as only the title has a control. Most variants pass plain objects
    // or arrays, already parsed. In the last one `answer` is a string that itself contains JSON,
    // which exercises a different case: to a viewer that doesn't look inside strings, its rows are
    // one line of text. The parse error has an empty object for `data`, as no value could be
    // obtained there.
    mockData: () => ({ data: sampleJsonData }),
  }),
  entry({
    id: 'generic-overlay',
    name: 'GenericOverlay',
    category: 'Fullscreen',
    description: 'Fallback overlay for unknown tool content with auto-language detection',
    component: GenericOverlayPlayground,
    layout: 'top',
    props: [text('title', 'Header title', 'Activity', 'e.g., WebFetch Result')],
    variants: [
      {
        name: 'Markdown Content',
        description: 'Web-fetched documentation',
        props: { content: webPage, title: 'WebFetch Result' },
      },
      {
        name: 'Plain Text',
        description: 'Simple text output',
        props: {
          content:
            'Build completed successfully.\n\nOutput:\n  dist/main.js (245 KB)\n  dist/styles.css (12 KB)\n  dist/assets/ (3 files)\n\nTotal size: 257 KB (gzipped: 62 KB)',
          title: 'Build Output',
        },
      },
      {
        name: 'JSON-like Content',
        description: 'Content that looks like JSON',
        props: {
          content: JSON.stringify({ status: 'ok', version: '2.1.0', uptime: '14d 3h 22m' }, null, 2),
          title: 'Health Check',
        },
      },
    ],
    // The content is text in each case, also in the JSON-like variant, where `JSON.stringify` with
    // an indent of 2 turns an object into several lines before it is passed. What language the
    // text is in isn't stated by any of the props here. The table entry that follows needs no mock
    // data, since its title and subtitle both have controls, and no rows are passed from here.
    mockData: () => ({ content: webPage }),
  }),
  entry({
    id: 'data-table-overlay',
    name: 'DataTableOverlay',
    category: 'Fullscreen',
    description: 'Fullscreen data table view with scrollable content',
    component: DataTableOverlayPlayground,
    layout: 'top',
    props: [
      text('title', 'Table title in header', 'Permissions', 'e.g., Permissions'),
      text('subtitle', 'Optional subtitle (e.g., row count)', '8 tools', 'e.g., 8 tools'),
    ],
    variants: [
      {
        name: 'Tool Permissions',
        description: 'Table showing tool permission levels',
        props: { title: 'Tool Permissions', subtitle: '8 tools configured' },
      },
      {
        name: 'No Subtitle',
        description: 'Table without subtitle',
        props: { title: 'Configuration', subtitle: '' },
      },
    ],
  }),
]
