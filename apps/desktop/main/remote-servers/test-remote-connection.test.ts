/*
 * Runs the connection check against a real server: with its own token, with a wrong one, and once
 * that server has ended.
 */
import { expect, test } from 'vitest'
import { createWorkspace, startServer } from '../../../../tests/running-server'
import { testRemoteConnection } from './test-remote-connection'

test('a server is known by its workspaces, and refuses another token', async () => {
  const { server, end } = await startServer()
  const { url, token } = server
  try {
    const id = await createWorkspace(server, 'Sales')
    expect(await testRemoteConnection(url, token)).toMatchObject({
      ok: true,
      remoteWorkspaces: expect.arrayContaining([expect.objectContaining({ id, name: 'Sales' })]),
    })
    expect(await testRemoteConnection(url, 'wrong')).toEqual({ ok: false, error: expect.any(String) })
  } finally {
    await end()
  }
  // A server that is gone must not make the check reject either: it still resolves, with ok false.
  expect(await testRemoteConnection(url, token)).toMatchObject({ ok: false })
})
