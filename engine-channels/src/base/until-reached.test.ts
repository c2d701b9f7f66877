/*
 * Runs `untilReached` against a real local server that starts late and fails in two ways.
 */
import { expect, test } from 'vitest'
import { findFreePort } from '../../../tests/free-port'
import { createServer } from 'node:http'
import { untilReached } from './until-reached'

test('what is sent while nobody answers arrives once somebody does, and a broken request is sent once', async () => {
  const port = await findFreePort()
  const received: string[] = []
  const server = createServer((request, response) => {
    received.push(request.url!)
    if (request.url === '/broken') response.destroy()
    else response.writeHead(received.length === 1 ? 502 : 200).end()
  })
  const send = (path: string) => untilReached(() => fetch(`http://127.0.0.1:${port}${path}`))
  const sent = send('/answer')
  // The first try is refused. A second later the server says 502, and two seconds after that 200.
  setTimeout(() => server.listen(port, '127.0.0.1'), 200)
  expect((await sent).ok).toBe(true)
  // The server had already got this request, so sending it again could do things twice.
  await expect(send('/broken')).rejects.toThrow('fetch failed')
  expect(received).toEqual(['/answer', '/answer', '/broken'])
  server.close()
})
