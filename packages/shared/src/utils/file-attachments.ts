export type FileType = 'image' | 'pdf' | 'office' | 'text'

/** A file as part of a message. */
export interface FileAttachment {
  /** Pages say `unknown` of what they can't classify. */
  type: FileType | 'unknown'
  path: string
  name: string
  mimeType: string
  size: number
  /** The whole content, unless the text is just that. */
  base64?: string
  /** The content of a text file, possibly cut. */
  text?: string
  /** A PNG. */
  thumbnailBase64?: string
}

const IMAGE_TYPES = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.jfif', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.avif', 'image/avif'],
  ['.bmp', 'image/bmp'],
  ['.tiff', 'image/tiff'],
  ['.tif', 'image/tiff'],
  ['.ico', 'image/x-icon'],
  ['.icns', 'image/x-icns'],
  ['.heic', 'image/heic'],
  ['.heif', 'image/heif'],
  ['.svg', 'image/svg+xml'],
])

const OFFICE_TYPES = new Map([
  ['.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['.pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['.docm', 'application/vnd.ms-word.document.macroEnabled.12'],
  ['.xlsm', 'application/vnd.ms-excel.sheet.macroEnabled.12'],
  ['.pptm', 'application/vnd.ms-powerpoint.presentation.macroEnabled.12'],
  ['.doc', 'application/msword'],
  ['.xls', 'application/vnd.ms-excel'],
  ['.ppt', 'application/vnd.ms-powerpoint'],
])

const TEXT_EXTENSIONS = new Set(
  (
    '.txt .md .json .js .ts .tsx .jsx .py .rb .go .rs .java .c .cpp .h .css .scss .html .xml .yaml .yml .toml ' +
    '.sh .bash .zsh .fish .sql .graphql .env .gitignore .dockerfile .makefile .csv .log .conf .ini .cfg'
  ).split(' '),
)

/** Whatever is no known image, PDF or office file is read as text. */
export function getFileType(path: string): FileType {
  const extension = getExtension(path)
  if (IMAGE_TYPES.has(extension)) return 'image'
  if (extension === '.pdf') return 'pdf'
  return OFFICE_TYPES.has(extension) ? 'office' : 'text'
}

export function getMimeType(path: string): string {
  const extension = getExtension(path)
  if (extension === '.pdf') return 'application/pdf'
  if (TEXT_EXTENSIONS.has(extension)) return 'text/plain'
  return IMAGE_TYPES.get(extension) ?? OFFICE_TYPES.get(extension) ?? 'application/octet-stream'
}

/** Where the user has the file. Nothing for one that was pasted, lies on another machine, or is a copy by the app. */
export function findOwnPath({ path, name }: Pick<FileAttachment, 'path' | 'name'>): string | undefined {
  return ['/', '\\'].some((sign) => path.endsWith(sign + name)) ? path : undefined
}

function getExtension(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot).toLowerCase() : ''
}
