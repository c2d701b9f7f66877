import { writeRaised } from '@lumet/core/raised-text'
import gfm from '@joplin/turndown-plugin-gfm'
import mammoth from 'mammoth'
import TurndownService from 'turndown'
import { writeInnerTables } from './inner-tables'
import { fillMergedCells } from './merged-cells'

/** Notes get the given names, by their ids. */
export async function wordToMarkdown(bytes: Buffer, notes: ReadonlyMap<string, string>): Promise<string> {
  // Pictures would stand in the text as long rows of Base64.
  const convertImage = mammoth.images.imgElement(() => Promise.resolve({ src: '' }))
  const transformDocument = (document: unknown) =>
    writeInnerTables(fillMergedCells(unlistCells(document as Paragraph)))
  const { value: html } = await mammoth.convertToHtml(
    { buffer: bytes },
    { convertImage, transformDocument, styleMap: ['comment-reference => sup'] },
  )
  const turndown = new TurndownService({
    headingStyle: 'atx',
    bulletListMarker: '-',
    codeBlockStyle: 'fenced',
  })
  // Nobody draws it: names such as `order_items` shall stay as they are. Of `a || b`, tables would keep one bar.
  turndown.escape = (text) => text.replace(/\|(?=\|)/g, '|\0')
  turndown.use([gfm.tables, gfm.strikethrough])
  turndown.addRule('rowsOnce', { filter: keepRows, replacement: (content) => content })
  turndown.addRule('numbered', { filter: isNumbered, replacement: writeNumbered })
  turndown.addRule('note', {
    filter: (node) => node.nodeName === 'LI' && notes.has(node.id),
    replacement: (text, node) => `\n[^${notes.get(node.id)}]: ${text.trim().replace(/\n(?=.)/g, '\n    ')}\n`,
  })
  // To a note, or back from it.
  const findNote = (node: HTMLElement) =>
    notes.get((node.getAttribute('href') ?? '').replace(/^#(foot|end)note-(ref-)?/, '$1note-'))
  turndown.addRule('noteReference', {
    filter: (node) => findNote(node) !== undefined,
    replacement: (text, node) => (text === '↑' ? '' : `[^${findNote(node)}]`),
  })
  turndown.remove('img')
  turndown.addRule('raised', { filter: 'sup', replacement: writeRaised })
  turndown.addRule('box', {
    filter: 'input',
    replacement: (_, box) => ((box as HTMLInputElement).hasAttribute('checked') ? '[x]' : '[ ]'),
  })
  return turndown.turndown(markTableHeads(html)).replaceAll('\0', '')
}

interface Paragraph {
  type: string
  children?: Paragraph[]
  numbering?: { isOrdered: boolean } | null
}

/** A table with lists would not become Markdown, and those with numbers need not be one. */
function unlistCells(part: Paragraph, isInTable = false): Paragraph {
  const { type, children, numbering } = part
  const isInside = isInTable || type === 'table'
  return {
    ...part,
    ...(children && { children: children.map((child) => unlistCells(child, isInside)) }),
    ...(isInside && numbering?.isOrdered && { numbering: null }),
  }
}

const isList = (node: Node | null) => /^[OU]L$/.test(node?.nodeName ?? '')

/** The text has the numbers of its lists already, but for those in notes and comments. */
const isNumbered = (node: HTMLElement) =>
  node.nodeName === 'LI' &&
  (node.parentNode?.nodeName === 'OL' || isList(node.firstChild)) &&
  !node.closest('li[id], dd')

/** What only holds a deeper list has no text of its own. */
function writeNumbered(content: string, item: Node): string {
  const text = content.trim()
  return (isList(item.firstChild) ? text : text.replace(/\n/g, '\n    ')) + (item.nextSibling ? '\n' : '')
}

/** The page model looks for a table's rows each time that they are asked for, and the rules ask for each row. */
function keepRows(node: HTMLElement): false {
  if (node.nodeName === 'TABLE')
    Object.defineProperty(node, 'rows', { value: Array.from((node as HTMLTableElement).rows) })
  return false
}

/** Markdown knows no table without a head, and few authors mark theirs. */
function markTableHeads(html: string): string {
  return html.replace(/<table><tr>.*?<\/tr>/gs, (start) => start.replace(/<(\/?)td/g, '<$1th'))
}
