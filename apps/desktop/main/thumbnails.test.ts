/*
 * Runs the thumbnail handler against real files in the home folder, with a fake shell that only
 * catches the function which answers requests. Counting the calls of the image processor shows
 * when a picture came from the cache.
 */
import { utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { headlessImageProcessor } from '@lumet/server-core/runtime/headless-images'
import type { Shell } from '../shell/shell-types'
import { registerThumbnailHandler } from './thumbnails'

test('makes a small picture once for each state of a file', async () => {
  const process = vi.spyOn(headlessImageProcessor, 'process')
  let answer!: Parameters<Shell['serveScheme']>[1]
  registerThumbnailHandler({ serveScheme: (_scheme, given) => (answer = given) }, headlessImageProcessor)
  const ask = (path: string) => answer(`thumbnail://thumb/${encodeURIComponent(path)}`)
  const path = join(homedir(), 'dot.PNG')
  writeFileSync(
    path,
    Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
      'base64',
    ),
  )
  const first = await ask(path)
  expect(first).toMatchObject({ status: 200, headers: { 'Content-Type': 'image/png' } })
  expect(await headlessImageProcessor.getMetadata(first.body as Buffer)).toEqual({ width: 64, height: 64 })
  await ask(path)
  expect(process).toHaveBeenCalledTimes(1)
  // Another modification time is enough to make the cached picture stale, though the bytes are the
  // same.
  utimesSync(path, 1, 1)
  await ask(path)
  expect(process).toHaveBeenCalledTimes(2)

  writeFileSync(join(homedir(), 'broken.png'), 'no image')
  // In turn: an image that can't be read, a missing file, a file without an image extension, and
  // two paths that aren't absolute.
  const others = [join(homedir(), 'broken.png'), join(homedir(), 'none.png'), '/etc/passwd', 'dot.PNG', '']
  expect((await Promise.all(others.map(ask))).map(({ status }) => status)).toEqual([404, 404, 404, 400, 400])
  // A lone percent sign can't be decoded, which throws inside the handler.
  expect(await answer('thumbnail://thumb/%')).toEqual({ status: 500 })
})
