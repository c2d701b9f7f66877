/*
 * Checks a chart's code and draws it in a frame, inline and over the whole window. Code that fails
 * the check shows as its source with the reason, and the error is also reported through the
 * context. Otherwise the title moves to the frame, figures left out are counted in the subtitle,
 * and each Chart draws into its own element once that comes near the view.
 */
import { validateChartCode } from '@lumet/core/chart-validator'
import { use, useEffect, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { PASSING_MS, useComesNear } from '../../lib/use-comes-near'
import { useShownLanguage } from '../../lib/shown-language'
import { useIsDark } from '../../lib/use-is-dark'
import { findUsualDecimal } from '../../tables/usual-decimal'
import { cn } from '../../lib/cn'
import { MarkdownContext } from '../markdown-context'
import { countRows, MAX_NAMES } from './axis-names'
import { BlockFallback } from './BlockFallback'
import { BlockFrame } from './BlockFrame'
import { describeChart } from './describe-chart'
import { drawChart } from './draw-chart'
import { readFigures } from './chart-figures'

const PLAIN_HEIGHT = 320
/**
 * In pixels, with 72 added to the sum: 10 rows come to 252 and get the plain 320, 20 rows come to
 * 432. Rows beyond MAX_NAMES add no height.
 */
const ROW_HEIGHT = 18

type ChartOption = Parameters<typeof drawChart>[1]

export default function ChartBlock({ code }: { code: string }) {
  const { t } = useTranslation()
  const language = useShownLanguage()
  const { onChartError } = use(MarkdownContext)
  const check = useMemo(() => {
    const checked = validateChartCode(code)
    return checked.ok ? { ...checked, ...readFigures(checked.option, findUsualDecimal(language)) } : checked
  }, [code, language])
  const error = check.ok ? undefined : check.error
  // Reported after rendering, as the callback may set state in another component.
  useEffect(() => {
    if (error) onChartError?.({ error, code })
  }, [error, code, onChartError])
  // Every hook stands above this return, so their order is the same for good and bad code.
  if (!check.ok) return <BlockFallback code={code} language="json" reason={error} />

  // The name stands in the frame, not twice.
  const { title, ...option } = check.option
  // The title may be one object or a list, of which only the first names the frame.
  const first: unknown = Array.isArray(title) ? title[0] : title
  const { text, subtext } = (first ?? {}) as { text?: unknown; subtext?: unknown }
  // "Sales" and "2024" give "Sales · 2024". Parts that are empty or no strings are dropped, and
  // with none left the general name is used.
  const name =
    [text, subtext].filter((part) => part && typeof part === 'string').join(' · ') || t('markdown.chart')
  const missing = [
    check.unread > 0 && t('markdown.notDrawn', { count: check.unread }),
    check.negative > 0 && t('markdown.negativeNotDrawn', { count: check.negative }),
  ].filter(Boolean)
  return (
    <BlockFrame
      title={name}
      subtitle={missing.join(' · ') || undefined}
      copyText={code}
      fullscreen={<Chart name={name} option={option} className="size-full p-6" />}
    >
      <div
        style={{ height: Math.max(PLAIN_HEIGHT, ROW_HEIGHT * Math.min(countRows(option), MAX_NAMES) + 72) }}
      >
        <Chart name={name} option={option} className="size-full p-2" />
      </div>
    </BlockFrame>
  )
}

function Chart({ name, option, className }: { name: string; option: ChartOption; className: string }) {
  const box = useRef<HTMLDivElement>(null)
  const isDark = useIsDark()
  const isNear = useComesNear(box, false, PASSING_MS)
  // What drawChart returns is the effect's cleanup: it runs before the chart is drawn again for
  // another option or theme, and on unmount.
  useEffect(
    () => (isNear && box.current ? drawChart(box.current, option, isDark) : undefined),
    [isNear, option, isDark],
  )
  return (
    <div
      role="img"
      aria-label={`${name}. ${describeChart(option)}`}
      className={cn('overflow-hidden', className)}
    >
      <div ref={box} className="size-full" />
    </div>
  )
}
