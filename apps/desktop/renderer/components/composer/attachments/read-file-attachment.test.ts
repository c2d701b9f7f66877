import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readFileAsAttachment } from './read-file-attachment'

class FileReaderStandIn {
  result = 'data:image/png;base64,YQ=='
  onload = () => {}
  readAsDataURL = () => queueMicrotask(() => this.onload())
}

beforeEach(() => void vi.stubGlobal('FileReader', FileReaderStandIn))
afterEach(() => void vi.unstubAllGlobals())

test('a file can be sent although its small picture does not come', async () => {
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
