/*
 * Draws a button that names the host of the page in the given browser instance and leaves what a
 * click does to the caller. The page's theme colour, if it has one, becomes the background, and
 * its darkness picks the text colour and the dress of the icon. While the page loads, a spinner
 * takes the icon's place. No state is kept here: what is shown follows from the instance.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { isDarkColor } from '@lumet/ui/browser/color-luminance'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { PageIcon } from '@/components/browser/PageIcon'
import { getHostname } from '@/lib/display-host'

export interface BrowserStatusBarProps {
  instance: BrowserInstanceInfo
  onClick: () => void
}

/** Says which page the chat's agent works in, and leads there. */
export function BrowserStatusBar({ instance, onClick }: BrowserStatusBarProps) {
  const { t } = useTranslation()
  const { url, favicon, isLoading, themeColor } = instance
  // Tells about the page's colour, not about the app's theme. With a themeColor of null the check
  // is skipped and the result is false, so the smaller icon is used and neither text colour is
  // set.
  const isDark = useMemo(() => themeColor !== null && isDarkColor(themeColor) === true, [themeColor])
  return (
    <button
      type="button"
      onClick={onClick}
      className={cn(
        'relative flex size-full items-center justify-center gap-2 overflow-hidden text-sm',
        !themeColor && 'bg-[color-mix(in_srgb,var(--accent)_15%,var(--background))]',
        themeColor && (isDark ? 'text-white/90' : 'text-black/80'),
      )}
      style={themeColor ? { background: themeColor } : undefined}
    >
      <span className="absolute inset-x-0 top-0 h-0.5 overflow-hidden">
        <span className="block h-full w-2/5 animate-slide-through bg-linear-to-r from-transparent via-accent to-transparent" />
      </span>
      {isLoading ? (
        <Spinner className={isDark ? 'size-4' : 'size-3.5'} />
      ) : (
        <PageIcon
          favicon={favicon}
          className={isDark ? 'size-4' : 'size-3.5'}
          imageClassName={isDark ? 'rounded-xs bg-white p-px' : ''}
        />
      )}
      <span className="max-w-50 truncate">{t('chat.usingConnection', { name: getHostname(url) })}</span>
    </button>
  )
}
