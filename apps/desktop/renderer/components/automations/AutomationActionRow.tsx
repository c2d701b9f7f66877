/*
 * Renders one action of an automation as a numbered row. A prompt shows its text with the mentions
 * set off, and any other action its method, URL and, where given, body format.
 */
import { DEFAULT_WEBHOOK_METHOD } from '@lumet/shared/automations/history/history-entry'
import { useTranslation } from 'react-i18next'
import type { ShownAction } from '@/lib/automations/automation-item'
import { ActionTypeIcon } from './ActionTypeIcon'

const MENTION = /(@\w[\w-]*)/

export interface AutomationActionRowProps {
  action: ShownAction
  /** From 0. */
  index: number
}

export function AutomationActionRow({ action, index }: AutomationActionRowProps) {
  return (
    <li className="flex gap-2.5 px-4 py-2.5 text-sm">
      <span className="w-5 shrink-0 text-right text-muted-foreground tabular-nums">{index + 1}.</span>
      <span className="flex h-5 items-center">
        <ActionTypeIcon type={action.type} />
      </span>
      <div className="min-w-0 flex-1 wrap-anywhere whitespace-pre-wrap">
        {action.type === 'prompt' ? (
          <PromptText text={action.prompt} />
        ) : (
          <>
            <span className="font-mono text-xs text-accent-text">
              {action.method ?? DEFAULT_WEBHOOK_METHOD}
            </span>{' '}
            {action.url}
            {action.bodyFormat && <span className="text-muted-foreground"> ({action.bodyFormat})</span>}
          </>
        )}
      </div>
    </li>
  )
}

function PromptText({ text }: { text: string }) {
  const { t } = useTranslation()
  // Without this placeholder, the row of an empty prompt would show only its number and icon.
  if (!text) return <em className="text-muted-foreground">{t('automations.emptyPrompt')}</em>
  // The same mention may occur twice, so the position serves as the key, not the text.
  return text.split(MENTION).map((piece, i) =>
    piece.startsWith('@') ? (
      <span key={i} className="font-medium text-accent-text">
        {piece}
      </span>
    ) : (
      piece
    ),
  )
}
