import { unzipSync } from 'fflate'

/** The folder that each of these kinds keeps its content in. */
const OFFICE_FOLDERS = { 'word/': '.docx', 'xl/': '.xlsx', 'ppt/': '.pptx' }

const OPEN_DOCUMENTS: Record<string, string> = { text: '.odt', spreadsheet: '.ods', presentation: '.odp' }

/** Nothing here reads those. As what people can save them instead: */
export const READABLE_INSTEAD: Record<string, string> = { '.odt': '.docx', '.ods': '.xlsx', '.odp': '.pptx' }

/** They say what they are in their first part, which is never packed. */
const OPEN_DOCUMENT = /^.{30}mimetypeapplication\/vnd\.oasis\.opendocument\.(text|spreadsheet|presentation)/s

/** Office documents are ZIP files, too. */
export function detectZipExtension(bytes: Uint8Array): string {
  const start = Buffer.from(bytes.subarray(0, 100)).toString('latin1')
  const openDocument = OPEN_DOCUMENTS[OPEN_DOCUMENT.exec(start)?.[1] ?? '']
  if (openDocument) return openDocument
  const names = listParts(bytes)
  const office = Object.entries(OFFICE_FOLDERS).find(([folder]) =>
    names.some((name) => name.startsWith(folder)),
  )
  return office && names.includes('[Content_Types].xml') ? office[1] : '.zip'
}

function listParts(bytes: Uint8Array): string[] {
  const names: string[] = []
  try {
    unzipSync(bytes, { filter: ({ name }) => names.push(name) < 0 })
  } catch {
    // It is cut off or damaged.
  }
  return names
}
