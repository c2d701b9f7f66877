import type { FileAttachment } from '@lumet/shared/utils/file-attachments'

const IMAGE_MIME_BY_EXTENSION = new Map([
  ['avif', 'image/avif'],
  ['bmp', 'image/bmp'],
  ['gif', 'image/gif'],
  ['heic', 'image/heic'],
  ['heif', 'image/heif'],
  ['icns', 'image/x-icns'],
  ['ico', 'image/x-icon'],
  ['jpeg', 'image/jpeg'],
  ['jpg', 'image/jpeg'],
  ['png', 'image/png'],
  ['svg', 'image/svg+xml'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
  ['webp', 'image/webp'],
])

/** Only these let a file's name decide that it is a picture. */
const GENERIC_MIME_TYPES = ['', 'application/octet-stream']

const TEXT_NAME = /\.(txt|md|json|js|ts|tsx|py|css|html)$/i
const OFFICE_NAME = /\.(doc|xls|ppt)[xm]?$/i

/** What a file is, by its name and the type that the platform tells of it. */
export function inferFileAttachmentMetadata(
  fileName: string,
  rawMimeType: string,
): Pick<FileAttachment, 'type' | 'mimeType'> {
  if (rawMimeType.startsWith('image/')) return { type: 'image', mimeType: rawMimeType }
  if (GENERIC_MIME_TYPES.includes(rawMimeType)) {
    const extension = fileName.includes('.') ? fileName.slice(fileName.lastIndexOf('.') + 1) : ''
    const imageType = IMAGE_MIME_BY_EXTENSION.get(extension.toLowerCase())
    if (imageType) return { type: 'image', mimeType: imageType }
  }
  const mimeType = rawMimeType || 'application/octet-stream'
  if (mimeType === 'application/pdf') return { type: 'pdf', mimeType }
  if (mimeType.includes('text') || TEXT_NAME.test(fileName)) return { type: 'text', mimeType }
  const isOffice = mimeType.includes('officedocument') || OFFICE_NAME.test(fileName)
  return { type: isOffice ? 'office' : 'unknown', mimeType }
}

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

/** The clipboard hands files over in no useful order: `image-2` comes before `image-10`, the older of equal names first. */
export function sortFilesForAttachmentInput(files: readonly File[]): File[] {
  return [...files].sort((a, b) => byName.compare(a.name, b.name) || a.lastModified - b.lastModified)
}

/** One more than the highest number in use, so that no two attachments share a name. */
export function getNextPastedNumber(
  kind: 'image' | 'text',
  attachments: readonly Pick<FileAttachment, 'name'>[],
): number {
  const pattern = new RegExp(`^pasted-${kind}-(\\d+)\\.`)
  return 1 + Math.max(0, ...attachments.map(({ name }) => Number(pattern.exec(name)?.[1] ?? 0)))
}

/** Browsers name a copied picture alike, or not at all. */
const USELESS_NAMES = ['', 'image.png', 'image.jpg', 'blob']

/** The files of a paste. Spreadsheets add a picture of the copied cells, in whose place the figures themselves are pasted. */
export function getPastedFiles(clipboard: Pick<DataTransfer, 'files' | 'getData'>): File[] {
  const files = [...clipboard.files]
  const isOfCells =
    files.every(({ name }) => USELESS_NAMES.includes(name)) &&
    clipboard.getData('text/plain').trim() !== '' &&
    /<table\b/i.test(clipboard.getData('text/html'))
  return isOfCells ? [] : files
}

/** The names under which pasted files are attached, in their order. */
export function namePastedFiles(
  files: readonly Pick<File, 'name' | 'type'>[],
  attachments: readonly Pick<FileAttachment, 'name'>[],
): string[] {
  let next = getNextPastedNumber('image', attachments)
  return files.map(({ name, type }) =>
    USELESS_NAMES.includes(name) ? `pasted-image-${next++}.${type.split('/')[1] || 'png'}` : name,
  )
}
