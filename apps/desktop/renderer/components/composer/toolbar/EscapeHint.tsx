import { Kbd } from '@lumet/ui/controls/Kbd'
import { Trans, useTranslation } from 'react-i18next'

/** After the first press of Escape, in the chat whose agent the second one stops. */
export function EscapeHint() {
  const { t } = useTranslation()
  return (
    <div
      role="status"
      className="flex flex-1 items-center justify-center bg-[color-mix(in_oklab,var(--info)_10%,var(--input))] px-4 text-sm text-info-text"
    >
      <span className="truncate">
        <Trans t={t} i18nKey="toolbar.escapeToInterrupt" components={{ kbd: <Kbd /> }} />
      </span>
    </div>
  )
}
