/*
 * Tests readFileAsAttachment with FileReader and window.desktopApi replaced by small objects that
 * give each case what it needs. The stubs are set before the call, as the function looks them up
 * while it runs, and are taken away after each test so that none reaches the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readFileAsAttachment } from './read-file-attachment'

class FileReaderStandIn {
  result = 'data:image/png;base64,YQ=='
  onload = () => {}
  /**
   * Answers in a microtask, after the caller has gone on, as a real reader never answers at once.
   */
  readAsDataURL = () => queueMicrotask(() => this.onload())
}

beforeEach(() => void vi.stubGlobal('FileReader', FileReaderStandIn))
afterEach(() => void vi.unstubAllGlobals())

test('a file can be sent although its small picture does not come', async () => {
  // This promise never settles, so the attachment comes only once the limit of 1000 ms has passed.
  vi.stubGlobal('window', { desktopApi: { generateThumbnail: () => new Promise(() => {}) } })
  expect(await readFileAsAttachment(new File(['a'], '图.png'))).toMatchObject({
    type: 'image',
    base64: 'YQ==',
  })
})

test('only a server on this machine is told where the file lies', async () => {
  const read = (isServerElsewhere: boolean) => {
    const api = { isServerElsewhere: () => isServerElsewhere, getFilePath: () => '/home/ana/a.csv' }
    vi.stubGlobal('window', { desktopApi: api })
    return readFileAsAttachment(new File(['a'], 'a.csv'))
  }
  expect([(await read(false)).path, (await read(true)).path]).toEqual(['/home/ana/a.csv', 'a.csv'])
})

test('a log that is written on meanwhile is read by the server', async () => {
  const file = new File(['a'], 'a.log')
  vi.stubGlobal(
    'FileReader',
    class extends FileReaderStandIn {
      onerror = () => {}
      override readAsDataURL = () => queueMicrotask(() => this.onerror())
    },
  )
  const readUserAttachment = (path: string) => Promise.resolve({ path, type: 'text', text: 'a\nb' })
  vi.stubGlobal('window', { desktopApi: { getFilePath: () => '/logs/a.log', readUserAttachment } })
  expect(await readFileAsAttachment(file)).toMatchObject({ path: '/logs/a.log', name: 'a.log', text: 'a\nb' })
  // With no path there is nothing to ask the server for, and the reader's own failure comes
  // through.
  vi.stubGlobal('window', { desktopApi: { getFilePath: () => null, readUserAttachment } })
  await expect(readFileAsAttachment(file)).rejects.toThrow('could not be read')
})
