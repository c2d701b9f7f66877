/*
 * Shows a failed message as a tinted box: a title, the text, buttons for the ways out, and
 * technical details that unfold. The buttons carry out nothing themselves but pass their action to
 * the owner. What the details hold is worked out by a function apart from the drawing, and without
 * any lines that part is left out.
 */
import type { ErrorAction, Message } from '@lumet/shared/sessions/message-types'
import { ChevronRight } from 'lucide-react'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../controls/Button'
import { cn } from '../lib/cn'
import { explainError } from '../lib/explain-error'

/** Errors name their ways out in English, whatever language the chat is read in. */
const ACTION_TEXTS = {
  Retry: 'common.retry',
  'Update API key': 'chat.updateApiKey',
  'Update credentials': 'chat.updateCredentials',
  'Change model': 'chat.changeModel',
} as const

export interface ErrorMessageProps {
  message: Message
  /** Read out when it comes, and not again with each opening of the chat. */
  isOld?: boolean
  /**
   * Gets the whole action, with its url where it has one; opening that is up to the owner.
   */
  onAction: (action: ErrorAction) => void
}

export function ErrorMessage({ message, isOld = false, onAction }: ErrorMessageProps) {
  const { t } = useTranslation()
  // An empty title counts as none: the heading then comes from what explainError finds in the
  // content, or else is the general one.
  const { errorTitle, content, errorActions = [] } = message
  // A button that opens an address is dropped when there is none to open.
  const actions = errorActions.filter(({ action, url }) => action !== 'open_url' || url)
  const details = technicalDetails(message)
  return (
    <div
      role={isOld ? undefined : 'alert'}
      className="w-fit max-w-full rounded-xl bg-destructive/6 px-4 py-3 text-sm shadow-tinted [--shadow-color:var(--destructive-rgb)] sm:max-w-[80%]"
    >
      <p className="font-medium text-destructive-text">
        {errorTitle || t(explainError(content) ?? 'common.error')}
      </p>
      <p className="mt-1 wrap-anywhere whitespace-pre-wrap">{content}</p>
      {actions.length > 0 && (
        <div className="mt-3 flex flex-wrap gap-2">
          {actions.map((action) => (
            <Button
              key={action.key}
              type="button"
              variant="outline"
              size="sm"
              onClick={() => onAction(action)}
            >
              {action.label in ACTION_TEXTS
                ? t(ACTION_TEXTS[action.label as keyof typeof ACTION_TEXTS])
                : action.label}
              {action.action === 'open_url' && ' ↗'}
            </Button>
          ))}
        </div>
      )}
      {details.length > 0 && <TechnicalDetails lines={details} />}
    </div>
  )
}

/**
 * Counted in characters of the raw text, without the prefix and the dots.
 */
const MAX_RAW_LENGTH = 200

/** The raw text is left out where a line already repeats it. */
export function technicalDetails({ errorDetails = [], errorOriginal }: Partial<Message>): string[] {
  // Without a raw text, or with one already among the lines, the given array itself is returned
  // and not a copy, so callers must not change it.
  if (!errorOriginal || errorDetails.some((line) => line.includes('Raw error:'))) return errorDetails
  const isLong = errorOriginal.length > MAX_RAW_LENGTH
  // A raw text of 250 characters is cut to its first 200 with dots after it; one of exactly 200
  // stays whole and gets none.
  return [...errorDetails, `Raw: ${errorOriginal.slice(0, MAX_RAW_LENGTH)}${isLong ? '...' : ''}`]
}

/**
 * The lines stay in the document while closed, so that the height can be animated and
 * aria-controls has an element to point to. Being inert keeps them from focus and from screen
 * readers until they are opened.
 */
function TechnicalDetails({ lines }: { lines: string[] }) {
  const { t } = useTranslation()
  const id = useId()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div className="mt-2 text-xs text-muted-foreground">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setIsOpen(!isOpen)}
        className="-ml-1 flex items-center gap-1 rounded-sm py-1 pr-1.5 hover:text-foreground"
      >
        <ChevronRight className={cn('size-3.5 transition-transform', isOpen && 'rotate-90')} />
        {t(isOpen ? 'chat.hideTechnicalDetails' : 'chat.showTechnicalDetails')}
      </button>
      <div
        id={id}
        inert={!isOpen}
        className={cn(
          'grid transition-[grid-template-rows] duration-200',
          isOpen ? 'grid-rows-[1fr]' : 'grid-rows-[0fr]',
        )}
      >
        <div className="overflow-hidden font-mono wrap-anywhere whitespace-pre-wrap">
          {lines.map((line, i) => (
            <p key={i} className="pt-1">
              {line}
            </p>
          ))}
        </div>
      </div>
    </div>
  )
}
