/*
 * Draws the bar over a web page, with history buttons, stop or reload, and the address field, and
 * loads nothing itself. The field's text has three layers: the draft being typed, then the address
 * asked for, then the page's own url in readable form. Submitting turns the draft into the address
 * asked for and hands it to the owner through onNavigate. The owner answers only through the url
 * and loading props, and these decide when the asked-for address gives way to the page's own.
 */
import { ArrowLeft, ArrowRight, RotateCw, X } from 'lucide-react'
import { useState, type CSSProperties, type FormEvent, type ReactNode, type Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../controls/IconButton'
import { FIELD } from '../controls/Input'
import { Spinner } from '../controls/Spinner'
import { cn } from '../lib/cn'
import { isDarkColor } from './color-luminance'
import { ProgressStrip } from './ProgressStrip'
import { toReadableAddress } from './readable-address'

export interface BrowserControlsProps {
  url: string
  loading?: boolean
  canGoBack?: boolean
  canGoForward?: boolean
  onNavigate: (address: string) => void
  /** Called while the address is edited. */
  onUrlChange?: (address: string) => void
  onGoBack?: () => void
  onGoForward?: () => void
  onReload?: () => void
  onStop?: () => void
  /** The page's own colour. */
  themeColor?: string | null
  /** Without the buttons for the page's history. */
  compact?: boolean
  showProgressBar?: boolean
  /** At the right end. */
  trailingContent?: ReactNode
  addressRef?: Ref<HTMLInputElement>
  /** May limit the width of the address field. */
  urlBarClassName?: string
  className?: string
}

/**
 * An address goes from asked to loading once the loading prop is seen true, and to stopped by the
 * stop button.
 */
interface WantedPage {
  address: string
  /** The page's address when it was asked for. */
  from: string
  state: 'asked' | 'loading' | 'stopped'
}

/** The toolbar over a web page. */
export function BrowserControls(props: BrowserControlsProps) {
  const { url, loading = false, onNavigate, onUrlChange, themeColor, compact = false } = props
  const { t } = useTranslation()
  // Null means that nothing is being edited. An empty string is a draft too, so the field can be
  // cleared without the page's address springing back.
  const [typed, setTyped] = useState<string | null>(null)
  /** Shown while it loads, and when the user has stopped that, to be tried again. Else it would pass for the page's. */
  const [wanted, setWanted] = useState<WantedPage | null>(null)
  // Set while rendering, so that no outdated address is painted; each branch makes its own
  // condition false, which ends the repeat. A changed url or the end of loading drops the address.
  // One still in the asked state outlives loading being false, since loading may only begin some
  // renders later.
  if (wanted && (wanted.from !== url || (wanted.state === 'loading' && !loading))) setWanted(null)
  else if (wanted?.state === 'asked' && loading) setWanted({ ...wanted, state: 'loading' })
  const shown = wanted?.address ?? toReadableAddress(url)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Enter without an edit asks for the shown address again, which is how a stopped one is
    // retried.
    const address = (typed ?? shown).trim()
    if (!address) return
    setTyped(null)
    setWanted({ address, from: url, state: 'asked' })
    onNavigate(address)
    ;(document.activeElement as HTMLElement | null)?.blur()
  }
  return (
    <div
      className={cn(
        'relative flex h-12 shrink-0 items-center gap-1 border-b bg-background px-2',
        props.className,
      )}
      style={themeColor ? tint(themeColor) : undefined}
    >
      {!compact && (
        <>
          <IconButton
            icon={ArrowLeft}
            label={t('common.back')}
            disabled={!props.canGoBack}
            onClick={props.onGoBack}
          />
          <IconButton
            icon={ArrowRight}
            label={t('common.forward')}
            disabled={!props.canGoForward}
            onClick={props.onGoForward}
          />
        </>
      )}
      {loading ? (
        <IconButton
          icon={X}
          label={t('browser.stopLoading')}
          onClick={() => {
            // Marked before loading turns false, since an address still in the loading state would
            // then be dropped. A load that did not begin in this field has nothing to keep.
            if (wanted) setWanted({ ...wanted, state: 'stopped' })
            props.onStop?.()
          }}
        />
      ) : (
        <IconButton
          icon={RotateCw}
          label={t('common.reload')}
          onClick={() => {
            // Reloading concerns the page at url, so a stopped address must no longer cover it.
            setWanted(null)
            props.onReload?.()
          }}
        />
      )}
      <form onSubmit={submit} className={cn('relative mx-auto min-w-0 flex-1', props.urlBarClassName)}>
        <input
          ref={props.addressRef}
          value={typed ?? shown}
          placeholder={t('browser.urlPlaceholder')}
          aria-label={t('browser.urlPlaceholder')}
          spellCheck={false}
          className={cn(FIELD, 'h-8 truncate px-3', loading && 'pr-8')}
          onFocus={(event) => event.currentTarget.select()}
          onChange={({ currentTarget }) => {
            setTyped(currentTarget.value)
            onUrlChange?.(currentTarget.value)
          }}
          onKeyDown={(event) => {
            // Without a draft, Escape is left to the elements above. With one, it takes back the
            // draft alone, and onUrlChange is not told.
            if (event.key !== 'Escape' || typed === null) return
            event.stopPropagation()
            setTyped(null)
          }}
          onBlur={() => setTyped(null)}
        />
        {loading && <Spinner className="absolute top-2 right-2.5 text-muted-foreground" />}
      </form>
      {props.trailingContent}
      {props.showProgressBar && loading && <ProgressStrip />}
    </div>
  )
}

/** What stands on the colour is drawn light or dark. */
function tint(color: string): CSSProperties {
  // Null for an unreadable colour, which leaves the theme's text colours as they are. Pure red has
  // a luminance of 0.2126, below the limit of 0.42, and gets white text; mid grey, at about 0.5,
  // gets black.
  const isDark = isDarkColor(color)
  return {
    background: color,
    ...(isDark !== null && {
      '--muted-foreground': isDark ? 'rgb(255 255 255 / 0.75)' : 'rgb(0 0 0 / 0.65)',
      '--foreground': isDark ? 'white' : 'black',
      '--input': isDark ? 'rgb(255 255 255 / 0.14)' : 'rgb(255 255 255 / 0.7)',
      '--border-strong': 'transparent',
    }),
  }
}
