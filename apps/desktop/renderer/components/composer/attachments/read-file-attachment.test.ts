import { expect, test, vi } from 'vitest'
import { readFileAsAttachment } from './read-file-attachment'

class FileReaderStandIn {
  result = 'data:image/png;base64,YQ=='
  onload = () => {}
  readAsDataURL = () => queueMicrotask(() => this.onload())
}

test('a file can be sent although its small picture does not come', async () => {
  vi.stubGlobal('FileReader', FileReaderStandIn)
  vi.stubGlobal('window', { desktopApi: { generateThumbnail: () => new Promise(() => {}) } })
  expect(await readFileAsAttachment(new File(['a'], '图.png'))).toMatchObject({
    type: 'image',
    base64: 'YQ==',
  })
  vi.unstubAllGlobals()
})
