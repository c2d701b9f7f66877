/**
 * What comes with the reader for pages that don't bring it themselves: maps of letters, as Chinese invoices name them,
 * plain fonts, and the means to open a scanner's pictures. Without them, such letters and pictures are missing.
 */
const FILES = import.meta.glob<string>(
  '../../../../node_modules/pdfjs-dist/{cmaps,standard_fonts,wasm}/*.{bcmap,pfb,ttf,wasm}',
  { query: '?url', import: 'default', eager: true, exhaustive: true },
)
const ADDRESSES = new Map(Object.entries(FILES).map(([path, url]) => [path.split('/').at(-1), url]))

/** Fetches each when a page asks for it. */
export class PdfData {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = ADDRESSES.get(filename)
    if (!address) throw new Error(`${filename} does not come with the reader`)
    return new Uint8Array(await (await fetch(address)).arrayBuffer())
  }
}
