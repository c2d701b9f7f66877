/*
 * Lists the open browser pages as a row of small badges, each with a menu to show its window, open
 * its chat or close it. The pages come from an atom or from an override, are sorted, and then
 * split: the first few get a badge of their own and the rest share one menu. Both places use the
 * same menu items, so an action needs changing once. With an override, the items that act on a
 * real page are disabled.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { isDarkColor } from '@lumet/ui/browser/color-luminance'
import { Spinner } from '@lumet/ui/controls/Spinner'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { AppWindow, MessageSquare, X } from 'lucide-react'
import { Fragment } from 'react'
import { useTranslation } from 'react-i18next'
import { browserInstancesAtom } from '@/atoms/browser-instances'
import { getHostname } from '@/lib/display-host'
import { navigate, routes } from '@/navigation/navigate'
import { PageIcon } from './PageIcon'

export interface BrowserTabStripProps {
  /**
   * Affects the order alone; pages of other chats are still listed.
   */
  activeSessionId?: string | null
  /** Shown instead of what is open. */
  instancesOverride?: BrowserInstanceInfo[]
  /**
   * Further pages go into the shared menu.
   */
  maxVisibleBadges?: number
}

/** The web pages that are open, with a menu each. Those of the active chat come first. */
export function BrowserTabStrip({
  activeSessionId,
  instancesOverride,
  maxVisibleBadges = 3,
}: BrowserTabStripProps) {
  const { t } = useTranslation()
  const open = useAtomValue(browserInstancesAtom)
  const instances = sortInstances(instancesOverride ?? open, activeSessionId)
  // With five pages and a limit of 3, three get a badge and the last button reads `+2`. With three
  // or fewer there is no such button.
  const [shown, others] = [instances.slice(0, maxVisibleBadges), instances.slice(maxVisibleBadges)]
  // An override may describe pages that aren't open, so showing or closing them is switched off.
  const isLive = !instancesOverride
  // Counted after the override is applied, so an empty override hides the strip even when pages
  // are open.
  if (instances.length === 0) return null
  return (
    <div className="flex items-center gap-1">
      {shown.map((instance) => (
        <DropdownMenu key={instance.id}>
          <DropdownMenuTrigger asChild>
            <button type="button" className={getBadgeLook(instance)} style={getBadgeColors(instance)}>
              {instance.isLoading ? (
                <Spinner className="size-3" />
              ) : (
                <PageIcon favicon={instance.favicon} className="size-3 shrink-0" />
              )}
              <span className="truncate">{getName(instance)}</span>
            </button>
          </DropdownMenuTrigger>
          <StyledDropdownMenuContent align="end">
            <InstanceItems instance={instance} isLive={isLive} />
          </StyledDropdownMenuContent>
        </DropdownMenu>
      ))}
      {others.length > 0 && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <button
              type="button"
              aria-label={t('browser.morePages', { count: others.length })}
              className={BADGE}
            >
              +{others.length}
            </button>
          </DropdownMenuTrigger>
          <StyledDropdownMenuContent align="end" className="max-h-96 overflow-auto">
            {others.map((instance) => (
              <Fragment key={instance.id}>
                <p className="max-w-60 truncate px-2 pt-2 pb-1 text-xs text-muted-foreground">
                  {getName(instance)}
                </p>
                <InstanceItems instance={instance} isLive={isLive} />
              </Fragment>
            ))}
          </StyledDropdownMenuContent>
        </DropdownMenu>
      )}
    </div>
  )
}

/**
 * Puts the pages bound to the active chat first and orders each group by id. With `s1` active, the
 * pages `c` (bound to `s1`), `a` (unbound) and `b` (bound to `s1`) come out as `b`, `c`, `a`.
 */
export function sortInstances(
  instances: readonly BrowserInstanceInfo[],
  activeSessionId?: string | null,
): BrowserInstanceInfo[] {
  // 0 sorts before 1. Without an active chat each page gets 1, so that unbound pages aren't taken
  // for its own.
  const isElsewhere = ({ boundSessionId }: BrowserInstanceInfo) =>
    activeSessionId && boundSessionId === activeSessionId ? 0 : 1
  // `sort` works in place, so it gets a copy and the atom's array stays as it is. The id as second
  // criterion keeps badges from changing places when the source order changes.
  return [...instances].sort((a, b) => isElsewhere(a) - isElsewhere(b) || a.id.localeCompare(b.id))
}

/**
 * An empty title falls through to the host name too, which `??` would not do.
 */
const getName = ({ title, url }: BrowserInstanceInfo) => title || getHostname(url)

/**
 * Shared by the page badges and the `+N` button, so both keep the same size.
 */
const BADGE =
  'titlebar-no-drag flex h-6.5 max-w-32 items-center gap-1.5 rounded-md border border-border px-2 text-xs text-muted-foreground hover:text-foreground'

/**
 * An accent border marks a page that is being controlled, and a page that isn't visible is dimmed.
 * Both can apply together.
 */
const getBadgeLook = ({ dadudControlActive, isVisible }: BrowserInstanceInfo) =>
  cn(BADGE, dadudControlActive && 'border-accent', !isVisible && 'opacity-70')

/**
 * Takes the page's theme colour as background and picks white or black text for contrast. Without
 * a colour, or when its darkness comes back as null, it returns undefined and the colours of the
 * `BADGE` classes remain.
 */
function getBadgeColors({ themeColor }: BrowserInstanceInfo) {
  const isDark = themeColor ? isDarkColor(themeColor) : null
  return themeColor && isDark !== null
    ? { background: themeColor, color: isDark ? 'white' : 'black' }
    : undefined
}

function InstanceItems({ instance, isLive }: { instance: BrowserInstanceInfo; isLive: boolean }) {
  const { t } = useTranslation()
  // The chat a page is bound to goes before the one that owns it. With neither, the item that
  // opens the chat is disabled.
  const sessionId = instance.boundSessionId ?? instance.ownerSessionId
  return (
    <>
      <StyledDropdownMenuItem
        disabled={!isLive}
        onSelect={() => void window.desktopApi.browserPane.focus(instance.id)}
      >
        <AppWindow />
        {t('browser.showWindow')}
      </StyledDropdownMenuItem>
      <StyledDropdownMenuItem
        disabled={!sessionId}
        onSelect={() => sessionId && navigate(routes.view.allSessions(sessionId))}
      >
        <MessageSquare />
        {t('browser.openSession')}
      </StyledDropdownMenuItem>
      <StyledDropdownMenuItem
        disabled={!isLive}
        onSelect={() => void window.desktopApi.browserPane.destroy(instance.id)}
      >
        <X />
        {t('browser.closePage')}
      </StyledDropdownMenuItem>
    </>
  )
}
