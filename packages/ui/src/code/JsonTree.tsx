/*
 * Shows a JSON value as a tree that can be opened and closed. `JsonNode` calls itself for each
 * entry of a list or object and hands down one open level fewer, while simple values end in
 * `JsonValue`. Every node keeps its own state for being open and for how many entries it shows,
 * and the entries of a closed node aren't rendered at all.
 */
import { ExactNumber } from '@lumet/core/exact-json'
import { ChevronRight } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { lookIntoText } from './look-into-text'

export interface JsonTreeProps {
  data: unknown
  className?: string
}

export function JsonTree({ data, className }: JsonTreeProps) {
  return (
    <div className={cn('code-lines', className)}>
      <JsonNode value={data} openLevels={2} />
    </div>
  )
}

interface JsonNodeProps {
  name?: string
  value: unknown
  /** How many levels are open at first. */
  openLevels: number
}

const MAX_CHILDREN = 200

function JsonNode({ name, value: written, openLevels }: JsonNodeProps) {
  const { t } = useTranslation()
  // Everything below works on what `lookIntoText` returns, not on the value as it was passed in.
  const value = useMemo(() => lookIntoText(written), [written])
  // Only the first render reads `openLevels`. From 2 at the root, the root and its children start
  // open and the grandchildren closed. Closing a node unmounts its children, so they start afresh
  // when it opens again.
  const [isOpen, setIsOpen] = useState(openLevels > 0)
  // Doubles with each click: of 500 entries 200 are shown, then 400, then all, and the button
  // names the 300 and then the 100 still left.
  const [shown, setShown] = useState(MAX_CHILDREN)
  const label = name !== undefined && (
    <>
      <span className="text-accent-text">{name}</span>
      <span className="text-faint-foreground">: </span>
    </>
  )
  // `typeof null` is 'object', and an `ExactNumber` is an object too, so both must be caught here
  // before the value is taken for a branch.
  if (value === null || typeof value !== 'object' || value instanceof ExactNumber) {
    return (
      <div className="pl-5">
        {label}
        <JsonValue value={value} />
      </div>
    )
  }

  const isList = Array.isArray(value)
  // For a list the keys are its positions as text, so its items are named 0, 1, 2 and so on.
  const entries: [string, unknown][] = Object.entries(value)
  const [first, last] = isList ? ['[', ']'] : ['{', '}']
  if (entries.length === 0) {
    return (
      <div className="pl-5">
        {label}
        <span className="text-muted-foreground">
          {first}
          {last}
        </span>
      </div>
    )
  }
  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex w-full items-start rounded-sm text-left hover:bg-foreground/5"
      >
        <span className="flex h-lh w-5 shrink-0 items-center justify-center text-muted-foreground">
          <ChevronRight className={cn('size-3.5 transition-transform', isOpen && 'rotate-90')} />
        </span>
        <span className="min-w-0">
          {label}
          <span className="text-muted-foreground">{isOpen ? first : `${first}…${last}`}</span>
          {!isOpen && (
            <span className="ml-2 font-sans text-2xs text-faint-foreground">
              {isList
                ? t('preview.items', { count: entries.length })
                : t('preview.fields', { count: entries.length })}
            </span>
          )}
        </span>
      </button>
      {isOpen && (
        <>
          <div className="ml-2.5 border-l pl-2.5">
            {entries.slice(0, shown).map(([key, each]) => (
              <JsonNode key={key} name={key} value={each} openLevels={openLevels - 1} />
            ))}
            {entries.length > shown && (
              <button
                type="button"
                onClick={() => setShown(shown * 2)}
                className="ml-5 font-sans text-xs text-muted-foreground underline-offset-3 hover:underline"
              >
                {t('preview.showMore', { count: entries.length - shown })}
              </button>
            )}
          </div>
          <div className="pl-5 text-muted-foreground">{last}</div>
        </>
      )}
    </div>
  )
}

function JsonValue({ value }: { value: unknown }) {
  // Written as JSON, a text keeps its quotes and escapes: a line break shows as \n, and "1" can be
  // told from the number 1.
  if (typeof value === 'string') return <span className="text-success-text">{JSON.stringify(value)}</span>
  // An `ExactNumber` is shown by its own text, without a conversion to a JavaScript number.
  if (typeof value === 'number' || value instanceof ExactNumber)
    return <span className="text-info-text">{typeof value === 'number' ? value : value.text}</span>
  return <span className="text-muted-foreground">{String(value)}</span>
}
