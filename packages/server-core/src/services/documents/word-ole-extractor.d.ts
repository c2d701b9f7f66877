declare module 'word-extractor/lib/buffer-reader.js' {
  export default class BufferReader {
    constructor(bytes: Buffer)
    open(): Promise<void>
  }
}

declare module 'word-extractor/lib/word-ole-extractor.js' {
  import type { Document } from 'word-extractor'

  /** A part of the text that stands in the file in one piece, in letters of so many bytes. */
  export interface TextPiece {
    startFilePos: number
    size: number
    bpc: number
    text: string
  }

  export default class WordOleExtractor {
    _pieces: TextPiece[]
    extract(reader: unknown): Promise<Document>
    writeCharacterProperties(file: Buffer, table: Buffer): void
    writeParagraphProperties(file: Buffer, table: Buffer): void
  }
}
