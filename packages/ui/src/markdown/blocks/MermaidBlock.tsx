import { useCallback, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { PASSING_MS, useComesNear } from '../../lib/use-comes-near'
import { useIsDark } from '../../lib/use-is-dark'
import { useLoaded } from '../../lib/use-loaded'
import { ZoomableArea } from '../../overlays/ZoomableArea'
import { BlockFallback } from './BlockFallback'
import { BlockFrame } from './BlockFrame'
import { BlockPlaceholder } from './BlockPlaceholder'
import { drawDiagram } from './draw-diagram'

/** The page stands still while a diagram is drawn: so only those are that the reader comes near to. */
export default function MermaidBlock({ code }: { code: string }) {
  const place = useRef<HTMLDivElement>(null)
  const isNear = useComesNear(place, false, PASSING_MS)
  if (isNear) return <DrawnDiagram code={code} />
  return (
    // Copies of the text leave it out, as they do a diagram.
    <div ref={place} className="select-none">
      <BlockPlaceholder />
    </div>
  )
}

function DrawnDiagram({ code }: { code: string }) {
  const { t } = useTranslation()
  const isDark = useIsDark()
  const draw = useCallback((text: string, signal: AbortSignal) => drawDiagram(text, isDark, signal), [isDark])
  const { value, error } = useLoaded(code, draw)
  if (error) return <BlockFallback code={code} language="mermaid" reason={error.split('\n', 1)[0]} />
  if (!value) return <BlockPlaceholder />
  return (
    <BlockFrame
      title={t('markdown.diagram')}
      copyText={code}
      opensOnClick
      fullscreen={
        <ZoomableArea>
          <Diagram svg={value} className="h-[80%] w-[90%]" />
        </ZoomableArea>
      }
    >
      <Diagram svg={value} leastSize={0.7} className="max-h-[28rem] overflow-auto p-4" />
    </BlockFrame>
  )
}

interface DiagramProps {
  svg: SVGElement
  /** A wider one is scrolled: the dates of a long timeline would be too small to read. */
  leastSize?: number
  className: string
}

function Diagram({ svg, leastSize = 0, className }: DiagramProps) {
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const drawn = svg.cloneNode(true) as SVGSVGElement
    drawn.style.minWidth = `${drawn.viewBox.baseVal.width * leastSize}px`
    box.current?.replaceChildren(drawn)
  }, [svg, leastSize])
  return <div ref={box} className={`markdown-diagram ${className}`} />
}
