/*
 * Tells the user that something needs connecting or went wrong, with one button to act on it. The
 * state picks the texts and the variant picks the layout, while the action itself is left to the
 * owner.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'

export type BannerState = 'hidden' | 'mcp_auth' | 'api_auth' | 'error'

/**
 * Translation keys in the order title, description, action, which the component unpacks by
 * position.
 */
const TEXTS = {
  mcp_auth: ['auth.connectionRequired', 'auth.connectToServices', 'auth.connect'],
  api_auth: ['auth.apiCredentialsRequired', 'auth.enterApiCredentials', 'auth.addCredentials'],
  error: ['auth.somethingWentWrong', 'auth.somethingWentWrongRetry', 'common.retry'],
} as const

export interface SetupAuthBannerProps {
  state: BannerState
  /** In place of the state's own explanation. */
  reason?: string
  onAction: () => void
  /** A line above a list, or a card where one else writes. */
  variant?: 'banner' | 'inputAreaCover'
}

/** Says that a workspace's sources must be connected first. */
export function SetupAuthBanner({ state, reason, onAction, variant = 'banner' }: SetupAuthBannerProps) {
  const { t } = useTranslation()
  // Must come before the lookup, since `TEXTS` has no entry for `hidden`.
  if (state === 'hidden') return null
  const [title, description, action] = TEXTS[state]
  const button = (
    <Button size="sm" onClick={onAction}>
      {t(action)}
    </Button>
  )
  // The line has room for the title and button only, so `reason` and the description appear just
  // in the card, where an empty `reason` falls back to the description.
  if (variant === 'banner') {
    return (
      <div className="flex h-12 items-center justify-between gap-3 border-b px-4 text-sm">
        <span className="truncate font-medium">{t(title)}</span>
        {button}
      </div>
    )
  }
  return (
    <div className="flex flex-col items-center gap-3 rounded-[16px] bg-input px-6 py-5 text-center text-sm shadow-middle">
      <div>
        <p className="font-medium">{t(title)}</p>
        <p className="mt-0.5 text-muted-foreground">{reason || t(description)}</p>
      </div>
      {button}
    </div>
  )
}
