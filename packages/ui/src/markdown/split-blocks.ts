import { definesLink } from '@lumet/core/link-definition'
import { addDefinitions, listNotes, type Definition } from './definitions'
import { beginsTable } from './table-parts'

const FENCE = /^([\s>]*(?:(?:[-*+]|\d+[.)])\s+)*)(`{3,}(?=[^`]*$)|~{3,}|\$\$(?=[^$]*$))/
const HEADING = /^ {0,3}#{1,6}(\s|$)/
const LIST_ITEM = /^ {0,3}([-*+]|\d+[.)])(\s|$)/
const DEFINITION = /^ {0,3}\[([^\]]+)\]:\s*(\S*)/
/** A longer text takes too long to be drawn in one piece. */
const MAX_WHOLE_LENGTH = 50_000
/** At least 20,000 letters, up to where a word or an entry of a list ends. */
const TEXT_PART = /[^]{20000}[^]*?[\s，。；！？]|[^]+$/g
const LIST_PART = /[^]{20000}[^]*?\n(?=([-*+]|\d+[.)])\s)|[^]+$/g

export interface MarkdownBlocks {
  blocks: string[]
  /** The last block is a fence that nothing closes yet. */
  isFenceOpen: boolean
  /** The names of its notes in their order, where no block knows how many stand before it. */
  notes?: string[]
}

/**
 * Cuts a text into parts that give the same picture one by one as together. While text is appended, all
 * parts but the last stay as they are, so that only the last is parsed again.
 */
export function splitMarkdownBlocks(text: string): MarkdownBlocks {
  const blocks: string[] = []
  let block: string[] = []
  let fence: { mark: string; isOwnBlock: boolean } | undefined
  let isAfterBlank = false
  const isLong = text.length >= MAX_WHOLE_LENGTH
  const definitions: Definition[] = []
  let note: Definition | undefined

  const endBlock = () => {
    if (block.some((line) => line.trim() !== '')) blocks.push(...cutEndless(block.join('\n').trimEnd()))
    block = []
  }

  for (const line of text.split('\n')) {
    if (fence) {
      block.push(line)
      if (!closesFence(line, fence.mark)) continue
      if (fence.isOwnBlock) endBlock()
      fence = undefined
      continue
    }
    if (line.trim() === '') {
      block.push(line)
      isAfterBlank = true
      continue
    }
    const [, indent = '', mark] = FENCE.exec(line) ?? []
    const isOwnFence = mark !== undefined && indent === ''
    const isHeading = HEADING.test(line)
    const definition = readDefinition(line)
    if (definition) {
      definitions.push(definition)
      note = definition.name.startsWith('^') ? definition : undefined
    } else if (note && (isAfterBlank ? /^( {4}|\t)/.test(line) : !isOwnFence && !isHeading)) {
      note.lines.push(...(isAfterBlank ? ['', line] : [line]))
    } else note = undefined
    // Each block of a long text gets the notes that it needs.
    if (isLong && note) {
      isAfterBlank = false
      continue
    }
    if (isOwnFence || isHeading || (isAfterBlank && !goesOnList(block, line))) endBlock()
    isAfterBlank = false
    // A table right after a text: as a block of its own, it can grow without being parsed whole.
    if (beginsTable(block.at(-1) ?? '', line) && block.slice(0, -1).every(isProse)) {
      const head = block.pop()!
      endBlock()
      block.push(head)
    }
    block.push(line)
    if (mark) fence = { mark, isOwnBlock: isOwnFence }
    if (isHeading) endBlock()
  }
  endBlock()
  const isFenceOpen = fence !== undefined
  if (definitions.length === 0) return { blocks, isFenceOpen }
  // A definition at the end changes links and notes anywhere before it.
  if (!isLong) return { blocks: [text], isFenceOpen }
  const open = isFenceOpen ? blocks.splice(-1) : []
  return {
    blocks: [...addDefinitions(blocks, definitions), ...open],
    isFenceOpen,
    notes: listNotes(blocks, definitions),
  }
}

function readDefinition(line: string): Definition | undefined {
  const [, name = '', target = ''] = DEFINITION.exec(line) ?? []
  const isOne = name.startsWith('^') || (name !== '' && (target === '' || definesLink(target)))
  return isOne ? { name, lines: [line] } : undefined
}

/** A list may also begin right below a text. */
const goesOnList = (block: string[], line: string) =>
  (/^(\s{2,}|\t)/.test(line) || LIST_ITEM.test(line)) && block.some((each) => LIST_ITEM.test(each))

const isProse = (line: string) => /^[^\s|<>]/.test(line) && !LIST_ITEM.test(line)

/** A model that repeats itself may never begin a new paragraph, and each of its words would have all be parsed again. */
function cutEndless(block: string): string[] {
  if (block.length <= 20_000 || FENCE.test(block.split('\n', 1)[0]!)) return [block]
  const firstOther = block.split('\n').find((line) => !isProse(line))
  const isList = LIST_ITEM.test(firstOther ?? '') && !/^\s*(```|~~~|\$\$)/m.test(block)
  if (!isList && firstOther !== undefined) return [block]
  return block.match(isList ? LIST_PART : TEXT_PART)!.map((part) => part.trim())
}

function closesFence(line: string, mark: string): boolean {
  const end = line.replace(/^[\s>]+/, '').trimEnd()
  if (mark === '$$') return line.trimEnd().endsWith('$$')
  return end.length >= mark.length && [...end].every((character) => character === mark[0])
}
