/*
 * Holds fixed sample data for the playground: sources, skills, attachments, file paths and the
 * contents of a session's folder. Small builders fill in what the records of a kind share, so that
 * an entry states just what sets it apart. The records are made once, when the module loads, and
 * importers share the same objects, so a change made to one in place shows wherever it is used.
 * Paths are plain strings here; nothing is read from disk.
 */
import type { SessionFile } from '@lumet/shared/protocol/session-requests'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { PLAYGROUND_WORKSPACE_ID } from './mock-messaging'

/**
 * The parameter type leaves out the three fields that are set here, so an entry doesn't state
 * them. The folder follows from the slug: `github-api` gives `/mock/sources/github-api`.
 */
function mockSource(
  config: Omit<LoadedSource['config'], 'enabled' | 'createdAt' | 'updatedAt'>,
): LoadedSource {
  // Read once, so that both times in a record are equal, as for a source that was never changed.
  const now = Date.now()
  return {
    config: { ...config, enabled: true, createdAt: now, updatedAt: now },
    guide: null,
    folderPath: `/mock/sources/${config.slug}`,
    workspaceRootPath: `/mock/workspaces/${PLAYGROUND_WORKSPACE_ID}`,
    workspaceId: PLAYGROUND_WORKSPACE_ID,
  }
}

/**
 * The last source has neither icon nor tagline, so views also meet a record without them.
 */
export const mockSources: LoadedSource[] = [
  mockSource({
    id: 'github-api-1',
    slug: 'github-api',
    name: 'GitHub API',
    provider: 'github',
    type: 'api',
    api: { baseUrl: 'https://api.github.com', authType: 'bearer' },
    icon: '🐙',
    tagline: 'Access repositories, issues, and pull requests',
  }),
  mockSource({
    id: 'linear-api-1',
    slug: 'linear-api',
    name: 'Linear',
    provider: 'linear',
    type: 'api',
    api: { baseUrl: 'https://api.linear.app', authType: 'bearer' },
    icon: '📐',
    tagline: 'Issue tracking and project management',
  }),
  mockSource({
    id: 'local-files-1',
    slug: 'local-files',
    name: 'Local Files',
    provider: 'filesystem',
    type: 'local',
    local: { path: '/Users/demo/projects' },
  }),
]

/**
 * The slug names the folder too: `pptx` gives `/mock/skills/pptx`.
 */
const mockSkill = (slug: string, name: string, description: string): LoadedSkill => ({
  slug,
  metadata: { name, description },
  content: '',
  path: `/mock/skills/${slug}`,
  source: 'workspace',
})

export const mockSkills: LoadedSkill[] = [
  mockSkill('pptx', 'Slides', 'Make presentations from query results'),
  mockSkill('review-sql', 'Review SQL', 'Find slow and risky statements'),
]

// The sizes are there to be shown; they don't match the contents.
export const sampleImageAttachment: FileAttachment = {
  type: 'image',
  path: '/Users/demo/screenshot.png',
  name: 'screenshot.png',
  mimeType: 'image/png',
  size: 245_000,
  base64: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}

/**
 * Has no `base64`, unlike the image, so there is a name, a type and a size to show but no
 * contents.
 */
export const samplePdfAttachment: FileAttachment = {
  type: 'pdf',
  path: '/Users/demo/design.pdf',
  name: 'design.pdf',
  mimeType: 'application/pdf',
  size: 1_024_000,
}

export const sampleCodeAttachment: FileAttachment = {
  type: 'text',
  path: '/Users/demo/projects/shop/src/App.tsx',
  name: 'App.tsx',
  mimeType: 'text/typescript',
  size: 8500,
}

/** Paths in the folder in which the agent works. */
export const mockFiles = [
  'reports',
  'reports/2026 plan.md',
  'reports/sales.sql',
  'app/[id]/page.tsx',
  'logo.PNG',
]

/**
 * Takes a path relative to the session's folder: `data/revenue.json` gets the name `revenue.json`
 * and the path `/mock/session/data/revenue.json`. Splitting by a separator gives at least one
 * part, which is why the `!` holds.
 */
const file = (path: string, size: number): SessionFile => ({
  name: path.split('/').at(-1)!,
  path: `/mock/session/${path}`,
  type: 'file',
  size,
})

/** What a session's folder holds. */
export const mockSessionFiles: SessionFile[] = [
  {
    name: 'data',
    path: '/mock/session/data',
    type: 'directory',
    children: [file('data/orders-by-region.csv', 18_400), file('data/revenue.json', 1536)],
  },
  {
    name: 'plans',
    path: '/mock/session/plans',
    type: 'directory',
    children: [file('plans/compare-march-and-february.md', 812)],
  },
  file('chart.png', 48_213),
  file('query.sql', 0),
]
