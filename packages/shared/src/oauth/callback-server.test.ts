/*
 * Runs real servers on this machine and visits them with fetch in the browser's place. A server
 * has to outlive wrong visits and end with the first one that carries the expected state.
 */
import { expect, test } from 'vitest'
import { createCallbackServer } from './callback-server'

test('waits for the browser at the first free port, and hands over what it brings', async () => {
  // Made one after the other, so the second finds the first one's port taken and moves on.
  const [first, second] = [await createCallbackServer(), await createCallbackServer()]
  expect(second.url).not.toBe(first.url)
  await expect(createCallbackServer({ port: Number(new URL(first.url).port) })).rejects.toThrow(
    'already in use',
  )
  first.close()

  // Resolved against a base, "//" is no valid URL; it must still get an ordinary answer.
  for (const path of ['/favicon.ico', '//']) expect((await fetch(second.url + path)).status).toBe(404)
  second.expectState('2')
  // Any web page can send the browser here.
  for (const query of ['code=1&state=3', 'error=no'])
    expect((await fetch(`${second.url}/callback?${query}`)).status).toBe(400)
  const refused = await fetch(`${second.url}/callback?error=no&error_description=%3Cb%3Enot%20you&state=2`)
  expect(await refused.text()).toContain('Authorization failed: &lt;b&gt;not you')
  // A refusal by the user resolves the promise too, so the caller has to look for the error in the
  // query.
  expect(await second.promise).toEqual({
    query: { error: 'no', error_description: '<b>not you', state: '2' },
  })

  const third = await createCallbackServer({ deeplinkUrl: 'rozavuvorar://allSessions/session/s1' })
  third.expectState('2')
  const page = await (await fetch(`${third.url}/oauth/callback?code=1&state=2`)).text()
  expect(page).toContain('href="rozavuvorar://allSessions/session/s1"')
  expect(await third.promise).toEqual({ query: { code: '1', state: '2' } })
})

test('nobody waits for ever for a sign-in that was left', async () => {
  const { promise, url } = await createCallbackServer({ timeoutMs: 50 })
  await expect(promise).rejects.toThrow('The sign-in took too long')
  // The server closes before the promise rejects, so nothing listens here any more.
  await expect(fetch(`${url}/callback?code=1`)).rejects.toThrow()
})
