import { PassThrough } from 'node:stream'
import type { ServerResponse } from 'node:http'
import { expect, test, vi } from 'vitest'
import { LivePicture } from './live-picture'
import { sendPicture } from './pane-pictures'

test('what was typed last is shown, though the browser sent no picture of it', async () => {
  let text = ''
  const size = { width: 100, height: 50 }
  const protocol = async <Result>(method: string) =>
    (method === 'Page.captureScreenshot' ? { data: btoa(`[${text}]`) } : {}) as Result
  const picture = new LivePicture({ size, protocol })
  const viewer = new PassThrough()
  let seen = ''
  viewer.on('data', (piece: Buffer) => (seen += piece.toString()))
  picture.show(viewer as unknown as ServerResponse, 1)
  await vi.waitFor(() => expect(seen).toContain('[]'))
  await picture.waitForInput()
  text = 'ab'
  // The frame still shows `a` while a screenshot would already show `ab`; no further frame
  // follows, so `ab` can only come from a screenshot.
  void picture.onFrame({
    data: btoa('[a]'),
    metadata: { deviceWidth: size.width, deviceHeight: size.height },
    sessionId: 1,
  })
  await vi.waitFor(() => expect(seen).toMatch(/\[a\][^]*\[ab\]/))
  picture.end()
})

test('a viewer that watches for hours costs no more than one that has just come', async () => {
  const viewer = new PassThrough()
  viewer.resume()
  const before = viewer.listenerCount('close')
  // Large enough to fill the stream's buffer with one write, so that the viewer counts as full
  // each time.
  const picture = Buffer.alloc(viewer.writableHighWaterMark)
  for (let i = 0; i < 3; i++) await sendPicture(viewer as unknown as ServerResponse, picture)
  expect(viewer.listenerCount('close')).toBe(before)
})
