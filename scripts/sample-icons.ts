import { join } from 'node:path'
import { findIconFile } from '@lumet/shared/icons/icon-files'
import { encodeIconToDataUrl } from '@lumet/shared/icons/icon-data-url'
import { resolveToolIcon } from '@lumet/shared/icons/tool-icons'

/** Each with a command that runs it. */
const TOOLS: Record<string, string> = {
  git: 'git',
  npm: 'npm',
  docker: 'docker',
  github: 'gh',
  kubernetes: 'kubectl',
  jest: 'jest',
  terraform: 'terraform',
  aws: 'aws',
  node: 'node',
  python: 'python',
  postgresql: 'psql',
  rust: 'cargo',
  go: 'go',
  eslint: 'eslint',
  prettier: 'prettier',
}
const SOURCES = ['slack', 'gmail', 'stripe', 'clickup', 'sentry', 'playwright', 'exa']

export interface SampleIconFolders {
  toolIcons: string
  /** Those of a workspace. */
  sources?: string
}

/** Icons by the name of what they show. A missing one stays as it is: another machine may have had it. */
export function collectSampleIcons(
  present: Record<string, string>,
  folders: SampleIconFolders,
): Record<string, string> {
  const found = [
    ...Object.entries(TOOLS).map(([name, command]) => [
      name,
      resolveToolIcon(command, folders.toolIcons)?.iconDataUrl,
    ]),
    ...SOURCES.map((name) => [
      name,
      folders.sources && encodeIconToDataUrl(findIconFile(join(folders.sources, name))),
    ]),
  ] as [string, string | undefined][]
  return Object.fromEntries(
    found.flatMap(([name, icon = present[name]]) => (icon ? [[name, icon] as const] : [])),
  )
}
