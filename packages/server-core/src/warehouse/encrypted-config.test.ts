import { existsSync, utimesSync } from 'node:fs'
import { expect, test } from 'vitest'
import { withTestConfig, writeEncryptedConfig } from './encrypted-config'

test('the file of a connection test that was killed is gone with the next call', async () => {
  const input = { name: '', host: 'h', port: 1, user: 'u', password: 'p', database: 'd' }
  await withTestConfig(input, async (path) => {
    await writeEncryptedConfig()
    expect(existsSync(path)).toBe(true)
    utimesSync(path, 1, 1)
    await writeEncryptedConfig()
    expect(existsSync(path)).toBe(false)
  })
})
