/*
 * Shows the address and the token of the running server, each with a button that copies it. The
 * token is masked until the user asks to see it, but its copy button gets the real text either
 * way.
 */
import type { ServerStatus } from '@lumet/shared/protocol/app-requests'
import { CopyButton } from '@lumet/ui/controls/CopyButton'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsRow } from '@/components/settings/SettingsRow'

/**
 * A fixed 16 dots, so the mask does not tell how long the token is.
 */
const HIDDEN = '•'.repeat(16)

/** What another machine needs to connect to the server as it runs now. */
export function RunningServerRows({ status: { url, token } }: { status: ServerStatus }) {
  const { t } = useTranslation()
  // Hidden again whenever the rows are mounted anew.
  const [isShown, setShown] = useState(false)
  return (
    <>
      <SettingsRow label={t('common.url')} action={<CopyButton text={url} />}>
        <span className="font-mono text-xs">{url}</span>
      </SettingsRow>
      <div className="mx-4 h-px bg-border" />
      <SettingsRow label={t('settings.server.token')} action={<CopyButton text={token} />}>
        <span className="max-w-[180px] truncate font-mono text-xs">{isShown ? token : HIDDEN}</span>
        <IconButton
          icon={isShown ? EyeOff : Eye}
          label={t(isShown ? 'common.hideValue' : 'common.showValue')}
          onClick={() => setShown(!isShown)}
        />
      </SettingsRow>
    </>
  )
}
