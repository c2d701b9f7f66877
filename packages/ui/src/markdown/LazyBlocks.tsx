import { useMemo, useRef, type ReactNode } from 'react'
import { useComesNear } from '../lib/use-comes-near'
import { leaveOutDrawings } from './leave-out-drawings'

/** In characters: each group is an element to watch, and is drawn in one go. */
const GROUP_LENGTH = 4000

interface LazyBlocksProps {
  blocks: readonly string[]
  draw: (block: string, index: number) => ReactNode
}

/** A long document, of which only what the reader comes near to is drawn. The rest can be searched and copied. */
export function LazyBlocks({ blocks, draw }: LazyBlocksProps) {
  const groups = useMemo(() => groupBlocks(blocks), [blocks])
  return groups.map(({ start, end }) => (
    <Group
      key={start}
      isFirst={start === 0}
      text={() => leaveOutDrawings(blocks.slice(start, end).join('\n\n'))}
      draw={() => blocks.slice(start, end).map((block, i) => draw(block, start + i))}
    />
  ))
}

function groupBlocks(blocks: readonly string[]): { start: number; end: number }[] {
  const groups: { start: number; end: number }[] = []
  let length = Infinity
  blocks.forEach((block, index) => {
    if (length >= GROUP_LENGTH) {
      groups.push({ start: index, end: index })
      length = 0
    }
    groups.at(-1)!.end = index + 1
    length += block.length
  })
  return groups
}

function Group({ isFirst, text, draw }: { isFirst: boolean; text: () => string; draw: () => ReactNode }) {
  const ref = useRef<HTMLDivElement>(null)
  const isNear = useComesNear(ref, isFirst)
  if (isNear) return draw()
  return (
    <div ref={ref} className="markdown-far">
      {text()}
    </div>
  )
}
