import { CFB } from '@e965/xlsx'

const { read } = CFB as {
  read: (bytes: Buffer, options: object) => { FileIndex: { content?: Uint8Array }[]; FullPaths: string[] }
}

/** What Office formats before 2007 keep in one file, by name, without what is embedded in the document. */
export function readCompoundParts(bytes: Buffer): Map<string, Buffer> {
  const { FileIndex: parts, FullPaths: paths } = read(bytes, { type: 'buffer' })
  return new Map(
    paths.flatMap((path, i) => {
      const [, name, ...within] = path.split('/')
      return name && within.length === 0 ? [[name, Buffer.from(parts[i]?.content ?? [])]] : []
    }),
  )
}
