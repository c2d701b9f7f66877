import { useRef, type ReactNode } from 'react'
import { useComesNear } from '../lib/use-comes-near'

const GROUP_SIZE = 25

interface LazyBlocksProps {
  blocks: readonly string[]
  draw: (block: string, index: number) => ReactNode
}

/** A long document, of which only what the reader comes near to is drawn. The rest can be searched and copied. */
export function LazyBlocks({ blocks, draw }: LazyBlocksProps) {
  const groups = Array.from({ length: Math.ceil(blocks.length / GROUP_SIZE) }, (_, i) => i * GROUP_SIZE)
  return groups.map((start) => (
    <Group
      key={start}
      isFirst={start === 0}
      text={() => blocks.slice(start, start + GROUP_SIZE).join('\n\n')}
      draw={() => blocks.slice(start, start + GROUP_SIZE).map((block, i) => draw(block, start + i))}
    />
  ))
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
