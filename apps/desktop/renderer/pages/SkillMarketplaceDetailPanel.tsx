/*
 * Shows one skill of the market with its examples, and lets the user install it or start a chat
 * from an example. The item comes from the shared market list by the id in the route, or is the
 * first of the list. Until there is an item, or when loading failed, a centred notice takes the
 * place of the page. Examples turns a click into a new session, provided the skill is installed.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Store } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { InstallButton, WebsiteButton } from '@/components/skills/MarketSkillButtons'
import { MarketplaceSkillIcon } from '@/components/skills/MarketplaceSkillIcon'
import { useSkillMarket } from '@/components/skills/use-skill-market'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { navigate, routes } from '@/navigation/navigate'
import type { SkillMarketplaceNavigationState } from '@/navigation/navigation-types'

/** One skill of the market, with what one can ask of it. */
export function SkillMarketplaceDetailPanel({
  state: { details },
}: {
  state: SkillMarketplaceNavigationState
}) {
  const { t } = useTranslation()
  const { items, isLoading, error, install, installing } = useSkillMarket()
  // An id that isn't in the list gives undefined and does not fall back to the first item; that
  // happens just for a route without details.
  const item = details ? items.find(({ id }) => id === details.skillId) : items[0]
  // An error hides the item even if the list still holds it.
  if (error || !item) {
    // Without an error there are two cases: the list has items but not the one asked for, which
    // shows the general title, or it is empty. While the list loads, the loading text replaces
    // either.
    const text = error ?? t(items.length > 0 ? 'skillMarketplace.title' : 'skillMarketplace.empty')
    return (
      <>
        <PanelHeader />
        <div className="m-auto flex flex-col items-center gap-3 p-6 text-sm text-muted-foreground">
          {isLoading && !error ? <Spinner /> : <Store className="size-8 opacity-40" />}
          {isLoading && !error ? t('skillMarketplace.loading') : text}
        </div>
      </>
    )
  }
  // Whether an install is running is looked up by the item's id, so the button keeps its state
  // apart from those of other skills.
  return (
    <div className="flex h-full flex-col">
      <PanelHeader title={item.name} />
      <div className="@container/panel min-h-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-3xl flex-col gap-6 p-5">
          <header className="flex flex-wrap items-center gap-4">
            <MarketplaceSkillIcon iconKey={item.iconKey} className="size-16" />
            <div className="min-w-48 flex-1">
              <h2 className="text-lg font-semibold">{item.name}</h2>
              <p className="text-sm text-muted-foreground">{item.tagline}</p>
            </div>
            <div className="flex items-center gap-2">
              <WebsiteButton item={item} />
              <InstallButton
                item={item}
                isInstalling={installing.has(item.id)}
                onInstall={() => void install(item)}
              />
            </div>
          </header>
          <Examples item={item} />
          <p className="text-sm leading-6">{item.description}</p>
        </div>
      </div>
    </div>
  )
}

/**
 * Stands behind the examples when the item brings no picture of its own.
 */
const HERO = 'linear-gradient(120deg, #3b2f78, #6d3fb0 45%, #b0568f 80%, #e08b6c)'

/**
 * The buttons carry aria-disabled and not disabled, so a click on a skill that isn't installed
 * still arrives and can explain itself. The titles serve as React keys and must differ within one
 * skill.
 */
function Examples({ item }: { item: SkillMarketplaceItem }) {
  const { name, slug, iconKey, heroImage, installed, examples } = item
  const { t } = useTranslation()
  const begin = (prompt: string) => {
    // The void makes this branch return nothing, whatever the toast call gives back.
    if (!installed) return void toast(t('skillMarketplace.installBeforeExample', { name }))
    // Slug 'pdf' and prompt 'Merge these' give "[skill:pdf] Merge these". With an empty prompt the
    // trim takes away the space after the bracket.
    navigate(routes.action.newSession({ input: `[skill:${slug}] ${prompt}`.trim() }))
  }
  // The address of the picture is quoted by JSON.stringify, since a bracket or a space in it would
  // otherwise break the CSS url().
  return (
    <div
      className="flex min-h-52 flex-col items-center justify-center gap-3 rounded-2xl bg-cover bg-center p-8"
      style={{ backgroundImage: heroImage ? `url(${JSON.stringify(heroImage)})` : HERO }}
    >
      {examples.map(({ title, prompt }) => (
        <button
          key={title}
          type="button"
          aria-disabled={!installed}
          onClick={() => begin(prompt)}
          className={cn(
            'flex max-w-full items-center gap-2.5 rounded-xl bg-background px-3.5 py-2.5 text-left text-sm shadow-middle transition-transform hover:-translate-y-px',
            !installed && 'opacity-75',
          )}
        >
          <MarketplaceSkillIcon iconKey={iconKey} className="size-5" />
          <span className="min-w-0">
            <span className="font-medium text-accent-text">{name}</span> {prompt}
          </span>
        </button>
      ))}
    </div>
  )
}
