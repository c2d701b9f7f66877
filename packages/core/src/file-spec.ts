import { isRecord } from './is-record'

export interface FileItem {
  src: string
  label?: string
  /** Width divided by height. */
  ratio?: number
}

export interface FileSpec {
  title?: string
  items: FileItem[]
}

/** Reads the text of a block that shows files, one by `src` or several by `items`; raises when it names none. */
export function parseFileSpec(code: string): FileSpec {
  const spec: unknown = JSON.parse(code)
  const { title, items, ...one } = isRecord(spec) ? spec : {}
  const found = (Array.isArray(items) ? items : [one]).filter(
    (item): item is FileItem => isRecord(item) && typeof item.src === 'string' && item.src !== '',
  )
  if (found.length === 0) throw new Error('no src')
  return { title: typeof title === 'string' && title ? title : undefined, items: found }
}
