import { memo, useMemo, useRef, type CSSProperties } from 'react'
import { cn } from '../lib/cn'
import { useComesNear } from '../lib/use-comes-near'
import { useHighlightTheme, type HighlightThemeOptions } from './highlight-theme'
import type { CodeChunk, CodeToken } from './code-chunks'
import { useHighlightedCode } from './use-highlighted-code'

export interface HighlightedCodeProps extends HighlightThemeOptions {
  code: string
  language?: string
  /** The number of the first line; without it lines have no numbers. */
  firstLine?: number
  className?: string
}

/** The steps of a plan are told apart by where their lines begin, which wrapped lines would hide. */
const QUERY_PLAN = /\((cost|actual time)=[\d.]+\.\.[\d.]+ /

/** Code in the look of the page's theme, without a frame. Long lines wrap; a growing text costs only its new lines. */
export function HighlightedCode({
  code,
  language = 'text',
  firstLine,
  className,
  ...options
}: HighlightedCodeProps) {
  const chunks = useHighlightedCode(code, language, useHighlightTheme(options))
  const firstLines = useMemo(() => {
    let next = firstLine ?? 1
    return chunks.map(({ lines }) => (next += lines.length) - lines.length)
  }, [chunks, firstLine])
  const digits = String((firstLines.at(-1) ?? 1) + (chunks.at(-1)?.lines.length ?? 1) - 1).length
  return (
    <code
      className={cn(
        'code-lines',
        firstLine !== undefined && 'code-numbers',
        QUERY_PLAN.test(code.slice(0, 1000)) && 'code-unwrapped',
        className,
      )}
      data-language={language}
      style={{ '--code-digits': digits } as CSSProperties}
    >
      {chunks.map((chunk, index) => (
        <Chunk
          key={index}
          chunk={chunk}
          firstLine={firstLines[index] ?? 1}
          isDrawnAtOnce={chunks.length <= MAX_CHUNKS_AT_ONCE}
        />
      ))}
    </code>
  )
}

/** Of longer codes, what is far from the view stays one plain text, which can still be searched and copied. */
const MAX_CHUNKS_AT_ONCE = 3

interface ChunkProps {
  chunk: CodeChunk
  firstLine: number
  isDrawnAtOnce: boolean
}

const Chunk = memo(function Chunk({ chunk, firstLine, isDrawnAtOnce }: ChunkProps) {
  const ref = useRef<HTMLSpanElement>(null)
  const isNear = useComesNear(ref, isDrawnAtOnce)
  const style = { '--lines-before': firstLine - 1, containIntrinsicHeight: `auto ${chunk.lines.length}lh` }
  return (
    <span ref={ref} className="code-chunk" style={style as CSSProperties}>
      {isNear ? (
        chunk.lines.map((tokens, index) => (
          <span key={index} className="code-line">
            {tokens.map(drawToken)}
          </span>
        ))
      ) : (
        <span className="code-far-lines">{chunk.text}</span>
      )}
    </span>
  )
})

export function drawToken({ text, color, italic, bold }: CodeToken, index: number) {
  if (!color && !italic && !bold) return text
  return (
    <span
      key={index}
      style={{ color, fontStyle: italic ? 'italic' : undefined, fontWeight: bold ? 600 : undefined }}
    >
      {text}
    </span>
  )
}
