import { expect, test } from 'vitest'
import type { LoadedSource } from '../../sources/source-types'
import { SourceManager } from './source-manager'

function source(slug: string, config: Partial<LoadedSource['config']> = {}, guide = ''): LoadedSource {
  return {
    config: { id: slug, name: slug, slug, enabled: true, provider: 'Acme', type: 'local', ...config },
    guide: guide ? { raw: guide } : null,
    folderPath: `/sources/${slug}`,
    workspaceRootPath: '/',
    workspaceId: 'w',
  }
}

test('the model is told once of each source, and always of those that run', () => {
  const manager = new SourceManager(() => {})
  manager.setAllSources([
    source('wiki', { connectionStatus: 'failed', connectionError: 'refused' }, 'Ask first'),
    source('crm', { tagline: 'Deals' }),
    source('old', { enabled: false }),
  ])
  manager.updateActiveState(['crm'], [], ['wiki', 'crm'])

  const first = manager.formatSourceState()
  expect(first).toMatch('<sources>\nActive: crm, wiki (no tools)\nInactive: old (disabled)\n')
  expect(first).toMatch('\n\n- wiki: Acme\n  Guide: /sources/wiki/guide.md\n- crm: Deals\n')
  expect(first).toMatch('</sources>\n\n<source_issue source="wiki" status="failed">\nError: refused\n')

  manager.markSourceUnseen('crm')
  expect(manager.formatSourceState()).toMatch('\n\nNew:\n- crm: Deals\n</sources>')
  expect(manager.formatSourceState()).not.toMatch('- crm')
})
