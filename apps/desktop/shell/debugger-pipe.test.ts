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
  const piece = Buffer.alloc(64 * 1024 * 1024, 'x')
  for (let i = 0; i < 9; i++) output.emit('data', piece)
  send('"}\0{"method":"last"}\0')
  expect(heard).toEqual(['first', 'second', 'last'])
})
