/*
 * Shows the market as a list of rows, each with a picture, a tagline, the host of its source and
 * the buttons to visit and install. The data comes from useSkillMarket, which loads it when the
 * panel appears and again when skills change. The selection is not kept here: a press on a row
 * navigates, and the marked row follows from the navigation state.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CircleAlert, Store } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { navigatorRowClass } from '@/components/entity-list/navigator-row'
import { Info_Alert } from '@/components/info/Info_Alert'
import { getAddressHost } from '@/lib/address-host'
import { bringIntoView } from '@/lib/bring-into-view'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigationState } from '@/navigation/navigation-context'
import { InstallButton, WebsiteButton } from './MarketSkillButtons'
import { MarketplaceSkillIcon } from './MarketplaceSkillIcon'
import { useSkillMarket } from './use-skill-market'

/** The skills that can be installed with one press. */
export function SkillMarketplacePanel() {
  const { t } = useTranslation()
  // The chosen id counts only while the market is the open navigator; otherwise the first item is
  // marked, and with an empty list none is.
  const state = useNavigationState()
  // Items survive a reload, so the loading line appears only when there is nothing to show yet. An
  // error hides the rows even if earlier items are still held, and it also keeps the empty screen
  // away, which would wrongly say that the market offers nothing. The installing set holds ids, so
  // several rows can be busy at once.
  const { items, isLoading, error, install, installing } = useSkillMarket()
  // Until one is chosen, the page shows the first.
  const selectedId = (state.navigator === 'skillMarketplace' && state.details?.skillId) || items[0]?.id
  // The name's button stretches an invisible layer over its row. The website and install buttons
  // therefore sit in relative spans, which are painted above that layer; without them a press
  // there would open the row instead.
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {error && (
        <div className="px-3">
          <Info_Alert variant="error" inline icon={<CircleAlert />}>
            {error}
          </Info_Alert>
        </div>
      )}
      {isLoading && items.length === 0 && (
        <p className="flex items-center gap-2 px-4 py-3 text-sm text-muted-foreground">
          <Spinner /> {t('skillMarketplace.loading')}
        </p>
      )}
      {!isLoading && !error && items.length === 0 && (
        <EntityListEmptyScreen icon={<Store />} title={t('skillMarketplace.empty')} />
      )}
      <ul className="min-h-0 flex-1 overflow-y-auto pb-2">
        {!error &&
          items.map((item) => (
            <li key={item.id} className={navigatorRowClass(item.id === selectedId, 'gap-3')}>
              <MarketplaceSkillIcon iconKey={item.iconKey} />
              <div className="min-w-0 flex-1 text-sm">
                <div className="flex items-center gap-1">
                  <button
                    type="button"
                    ref={item.id === selectedId ? bringIntoView : undefined}
                    aria-current={item.id === selectedId || undefined}
                    // The whole row can be pressed.
                    className="truncate text-left font-medium after:absolute after:inset-0 after:-outline-offset-2 after:outline-ring focus-visible:outline-none focus-visible:after:outline-2"
                    onClick={() => navigate(routes.view.skillMarketplace(item.id))}
                  >
                    {item.name}
                  </button>
                  <span className="relative">
                    <WebsiteButton item={item} />
                  </span>
                </div>
                <p className="line-clamp-2 text-muted-foreground">{item.tagline}</p>
                <div className="mt-1 flex items-center justify-between gap-2">
                  <span className="truncate text-xs text-muted-foreground">
                    {getAddressHost(item.sourceUrl)}
                  </span>
                  <span className="relative shrink-0">
                    <InstallButton
                      item={item}
                      isInstalling={installing.has(item.id)}
                      onInstall={() => void install(item)}
                    />
                  </span>
                </div>
              </div>
            </li>
          ))}
      </ul>
    </div>
  )
}
