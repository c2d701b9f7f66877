import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createDataSource, loadDataSources } from './data-source-store'

test.each(['[{ "id"', '{}'])('a damaged list of data sources is set aside: %s', async (damaged) => {
  const path = join(getHomeConfigDir(), 'data-sources.json')
  mkdirSync(getHomeConfigDir(), { recursive: true })
  writeFileSync(path, damaged)
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const login = { host: 'localhost', port: 5432, user: 'me', password: 'secret', database: 'shop' }
  const added = await createDataSource({ name: 'Shop', ...login })
  expect(loadDataSources()).toEqual([added])
  const kept = warn.mock.calls
    .flat()
    .join('\n')
    .match(/kept as (\S+)/)![1]!
  expect(readFileSync(kept, 'utf8')).toBe(damaged)
  warn.mockRestore()
})
