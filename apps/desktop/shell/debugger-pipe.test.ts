/*
 * Feeds a `DebuggerPipe` raw bytes through in-memory streams, to check how it splits messages at
 * zero bytes and which calls it gives up.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { DebuggerPipe } from './debugger-pipe'

test('a message without end is left out, and those around it are heard', () => {
  const output = new PassThrough()
  const heard: string[] = []
  new DebuggerPipe(new PassThrough(), output).onEvent(({ method }) => heard.push(method))
  const send = (text: string | Buffer) => output.emit('data', Buffer.from(text))
  send('{"method":"first"}\0{"meth')
  send('od":"second"}\0{"method":"')
  // Nine pieces make 576 MiB, well over the limit of 256 MiB. The fourth already crosses it, and
  // the rest is dropped up to the next zero byte.
  const piece = Buffer.alloc(64 * 1024 * 1024, 'x')
  for (let i = 0; i < 9; i++) output.emit('data', piece)
  send('"}\0{"method":"last"}\0')
  expect(heard).toEqual(['first', 'second', 'last'])
})

test('what a page was asked fails once the page has closed', async () => {
  const output = new PassThrough()
  const pipe = new DebuggerPipe(new PassThrough(), output)
  // Numbers count from 1, so the answer with id 2 belongs to page `b`.
  const [asked, other] = [pipe.send('ask', {}, 'a'), pipe.send('ask', {}, 'b')]
  output.write('{"method":"Target.detachedFromTarget","params":{"sessionId":"a"}}\0{"id":2,"result":"yes"}\0')
  await expect(asked).rejects.toThrow('ask: the page has closed')
  await expect(other).resolves.toBe('yes')
})
