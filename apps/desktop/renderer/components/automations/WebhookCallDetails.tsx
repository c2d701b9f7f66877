/*
 * Lists one webhook call as labelled rows, with the response body below them and a button that
 * copies the call as text. The rows are built first as pairs of label key and value, and a falsy
 * value drops its row. The copied text is made separately from the same details, by similar rules
 * for what to leave out, so a new field has to be added in both places.
 */
import { CopyButton } from '@lumet/ui/controls/CopyButton'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { WebhookDetails } from '@/lib/automations/execution-entries'

/** What was asked of a webhook, and what it answered. */
export function WebhookCallDetails({ details }: { details: WebhookDetails }) {
  const { t } = useTranslation()
  const { method, url, statusCode, durationMs, attempts = 1, error, responseBody } = details
  // Holds for 200 to 299. A redirect such as 302 is coloured as a failure, and so is a status of
  // 0.
  const isGood = statusCode >= 200 && statusCode < 300
  // A value that is `false`, empty or undefined hides its row, so one attempt or no error shows
  // nothing. The status is wrapped in an element, which is truthy, so its row stays even for 0 and
  // then says that there was no response.
  const rows: [labelKey: string, value: ReactNode][] = [
    ['webhookMethod', method],
    ['webhookUrl', url],
    [
      'webhookStatus',
      <span key="status" className={isGood ? 'text-success-text' : 'text-destructive-text'}>
        {statusCode || t('automations.noResponse')}
      </span>,
    ],
    ['webhookDuration', formatDuration(durationMs)],
    ['webhookAttempts', attempts > 1 && attempts],
    ['webhookError', error && <span className="text-destructive-text">{error}</span>],
  ]
  return (
    <div className="relative mx-4 mb-3 rounded-md bg-foreground/4 p-3 text-xs">
      <CopyButton
        text={() => toCopiedText(details)}
        label={t('automations.copyPayload')}
        className="absolute top-1.5 right-1.5"
      />
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 pr-8">
        {rows.map(
          ([labelKey, value]) =>
            value && (
              <div key={labelKey} className="contents">
                <dt className="text-muted-foreground">{t(`automations.${labelKey}`)}</dt>
                <dd className="min-w-0 wrap-anywhere">{value}</dd>
              </div>
            ),
        )}
      </dl>
      {responseBody && (
        <div className="mt-2 border-t border-border/60 pt-2">
          <p className="mb-1 text-muted-foreground">{t('automations.webhookResponse')}</p>
          <pre className="max-h-24 overflow-y-auto font-mono wrap-anywhere whitespace-pre-wrap">
            {responseBody}
          </pre>
        </div>
      )}
    </div>
  )
}

/**
 * 999 gives `999ms`, 1000 gives `1.0s` and 2340 gives `2.3s`.
 */
const formatDuration = (ms: number) => (ms < 1000 ? `${ms}ms` : `${(ms / 1000).toFixed(1)}s`)

function toCopiedText(details: WebhookDetails): string {
  const { method, url, statusCode, durationMs, attempts = 1, error, responseBody } = details
  // `JSON.stringify` skips undefined fields, so a single attempt and an empty error leave no trace
  // in the copy. A status of 0 is kept as the number.
  const call = {
    method,
    url,
    statusCode,
    durationMs,
    attempts: attempts > 1 ? attempts : undefined,
    error: error || undefined,
  }
  const text = JSON.stringify(call, null, 2)
  // The body follows the JSON as it came instead of being a field in it, so its quotes and line
  // breaks aren't escaped.
  return responseBody ? `${text}\n\n--- Response Body ---\n${responseBody}` : text
}
