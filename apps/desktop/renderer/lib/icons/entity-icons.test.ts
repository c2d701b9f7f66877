/*
 * Runs `findEntityIcon` against a stubbed reader to check which origin wins: the configured value,
 * then the workspace file, then the service's logo. Each row gives only the fields that matter,
 * and `undefined` is expected where all three yield nothing.
 */
import { expect, test, vi } from 'vitest'
import { findEntityIcon, type EntityIconRequest, type IconReader } from './entity-icons'

/**
 * Keys start at `sources` or `skills` and use forward slashes, so the `C:\w\...` row matches only
 * once its path is cut and its backslashes are replaced.
 */
const files: Record<string, string> = {
  'sources/tracker/icon.svg': '<svg/>',
  'skills/slides/icon.png': 'data:image/png;base64,AA',
}
const api: IconReader = {
  readWorkspaceImage: vi.fn(async (_workspace: string, path: string) => {
    // A rejected read must not end the search: the `icon.exe` row goes on to the logo.
    if (path.endsWith('.exe')) throw new Error('refused')
    return files[path] ?? null
  }),
  getLogoUrl: async (url) => (url.includes('known') ? 'https://logos.example/known.png' : null),
}
const service = { url: 'https://known.example/mcp', provider: 'known' }

test.each<[Partial<EntityIconRequest>, [kind: string, value: string] | undefined]>([
  [{ icon: '🧭', iconPath: '/w/sources/tracker/icon.svg' }, ['emoji', '🧭']],
  [{ icon: 'HTTPS://a.example/i.png' }, ['image', 'HTTPS://a.example/i.png']],
  [{ iconPath: '/w/sources/tracker/icon.svg', service }, ['drawing', '<svg/>']],
  [{ iconPath: String.raw`C:\w\skills\slides\icon.png` }, ['image', 'data:image/png;base64,AA']],
  [{ iconPath: '/w/sources/gone/icon.exe', service }, ['image', 'https://logos.example/known.png']],
  [{ icon: '../other.svg', service: { url: 'https://new.example', provider: '' } }, undefined],
  [{ icon: { not: 'text' } as unknown as string }, undefined],
])('%j', async (request, icon) => {
  const found = await findEntityIcon({ workspaceId: 'w', type: 'source', slug: 's', ...request }, api)
  expect(found && [found.kind, found.value]).toEqual(icon)
})
