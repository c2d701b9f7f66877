import { Kbd } from '@lumet/ui/controls/Kbd'
import { Trans, useTranslation } from 'react-i18next'
import { useEscapeInterrupt } from '@/actions/escape-interrupt'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'

/** After the first press of Escape, over the toolbar of the chat whose agent the second one stops. */
export function EscapeHint() {
  const { t } = useTranslation()
  const { showEscapeOverlay } = useEscapeInterrupt()
  const shell = useOptionalAppShellContext()
  if (!showEscapeOverlay || shell?.isFocusedPanel === false) return null
  return (
    <div
      role="status"
      // The stop button stays free.
      className="absolute inset-y-0 right-12 left-0 flex animate-fade-in items-center rounded-bl-2xl bg-input px-4 text-sm text-muted-foreground"
    >
      <span className="truncate">
        <Trans t={t} i18nKey="toolbar.escapeToInterrupt" components={{ kbd: <Kbd /> }} />
      </span>
    </div>
  )
}
