/*
 * Decides from a file's name how it can be previewed and in which language its code is
 * highlighted, and shortens paths for display. Both decisions rest on the text after the last dot.
 * The kind of preview comes from testing it against lists in a fixed order, and a name that fits
 * none of them has no preview.
 */
import { attachmentName } from '@lumet/core/attachment-name'

/** The highlighter's language for each file extension. */
export const LANGUAGE_MAP: Record<string, string> = {
  ts: 'typescript',
  tsx: 'typescript',
  js: 'javascript',
  jsx: 'javascript',
  json: 'json',
  md: 'markdown',
  py: 'python',
  rb: 'ruby',
  rs: 'rust',
  go: 'go',
  java: 'java',
  kt: 'kotlin',
  swift: 'swift',
  css: 'css',
  scss: 'scss',
  less: 'less',
  html: 'html',
  xml: 'xml',
  yaml: 'yaml',
  yml: 'yaml',
  sh: 'shell',
  bash: 'shell',
  sql: 'sql',
  graphql: 'graphql',
  dockerfile: 'dockerfile',
  toml: 'toml',
  c: 'c',
  h: 'c',
  cpp: 'cpp',
  hpp: 'cpp',
}

/**
 * Without a dot, `lastIndexOf` gives -1 and the slice starts at 0, so `Dockerfile` gives
 * `dockerfile` and finds its entry in the map.
 */
function extensionOf(path: string): string {
  return path.slice(path.lastIndexOf('.') + 1).toLowerCase()
}

/**
 * A language that the caller names wins over the extension; an empty one does not.
 */
export function getLanguageFromPath(path: string, language?: string): string {
  const extension = extensionOf(path)
  // `hasOwn` keeps an extension such as `constructor` from finding what every object inherits.
  return language || (Object.hasOwn(LANGUAGE_MAP, extension) ? LANGUAGE_MAP[extension]! : 'plaintext')
}

/** A path for people: what lies in a Mac's home folder begins with `~`. */
export function formatFilePath(path: string): string {
  return path.replace(/^\/Users\/[^/]+\/(?=.)/, '~/')
}

export type FilePreviewType = 'image' | 'pdf' | 'code' | 'markdown' | 'json' | 'text'

const IMAGES = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp', 'ico', 'avif']
/**
 * Dotfiles fit too: the extension of `.gitignore` is `gitignore`.
 */
const TEXTS = [
  'txt',
  'log',
  'csv',
  'tsv',
  'ini',
  'conf',
  'cfg',
  'env',
  'properties',
  'gitignore',
  'ndjson',
  'jsonl',
]
const MORE_CODE = [
  'mjs',
  'cjs',
  'mts',
  'cts',
  'vue',
  'svelte',
  'php',
  'cs',
  'lua',
  'r',
  'pl',
  'zsh',
  'ps1',
  'bat',
  'tex',
  'bib',
]
const PLAIN_NAMES = ['makefile', 'license', 'readme', 'changelog', 'notice']

/** How the app can show a file, told by its name alone. */
export function classifyFile(path: string): { canPreview: boolean; type?: FilePreviewType } {
  const type = previewType(path)
  return { canPreview: type !== undefined, type }
}

function previewType(path: string): FilePreviewType | undefined {
  const file = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const name = attachmentName(file).toLowerCase()
  const extension = extensionOf(name)
  if (extension === 'pdf') return 'pdf'
  if (IMAGES.includes(extension)) return 'image'
  // Markdown and JSON must come before the map, which holds `md` and `json` too and would make
  // them code.
  if (extension === 'md' || extension === 'markdown') return 'markdown'
  if (extension === 'json') return 'json'
  if (Object.hasOwn(LANGUAGE_MAP, extension) || MORE_CODE.includes(extension)) return 'code'
  if (TEXTS.includes(extension) || PLAIN_NAMES.includes(name)) return 'text'
  return undefined
}
