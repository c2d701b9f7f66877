import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { getBundledAssetsDir } from '../../utils/shipped-resources'
import { copyIntoUserFolder, readTextFiles, type ShippedFiles } from './shipped-files'
import { getHomeConfigDir } from '../user-folder'

const LISTED_NOTES = 10

export interface ReleaseNote {
  version: string
  /** Markdown. */
  content: string
}

let shippedNotes: ShippedFiles | undefined
let copied = false

/** Those of an earlier start, when this installation ships none. */
function loadBundledReleaseNotes(): ShippedFiles {
  const shipped = getBundledAssetsDir('release-notes')
  const folder = shipped ?? getUserReleaseNotesDir()
  if (!shipped && !existsSync(folder)) return new Map()
  try {
    return new Map([...readTextFiles(folder, 'release-notes')].filter(([name]) => name.endsWith('.md')))
  } catch {
    console.warn(`[release-notes] Could not read release notes dir: ${folder}`)
    return new Map()
  }
}

/** Once per process, even when it fails. */
export function initializeReleaseNotes(): void {
  if (copied) return
  copied = true
  copyIntoUserFolder(getNotes(), getUserReleaseNotesDir(), 'release-notes', 'release notes')
}

/** The newest notes first. */
export function getReleaseNotesList(): ReleaseNote[] {
  return [...getNotes()]
    .map(([name, content]) => ({ version: name.slice(0, -'.md'.length), content }))
    .sort((a, b) => compareSemver(b.version, a.version))
    .slice(0, LISTED_NOTES)
}

export function getLatestReleaseVersion(): string | undefined {
  return getReleaseNotesList()[0]?.version
}

export function getCombinedReleaseNotes(): string {
  return getReleaseNotesList()
    .map(({ version, content }) =>
      content.trimStart().startsWith('# ') ? content : `# v${version}\n\n${content}`,
    )
    .join('\n\n---\n\n')
}

function getNotes(): ShippedFiles {
  return (shippedNotes ??= loadBundledReleaseNotes())
}

function getUserReleaseNotesDir(): string {
  return join(getHomeConfigDir(), 'release-notes')
}

function compareSemver(a: string, b: string): number {
  const [partsA, partsB] = [a, b].map((version) => version.split('.'))
  for (let i = 0; i < 3; i++) {
    const difference = Number(partsA![i] ?? 0) - Number(partsB![i] ?? 0)
    if (difference !== 0) return difference || 0
  }
  return 0
}
