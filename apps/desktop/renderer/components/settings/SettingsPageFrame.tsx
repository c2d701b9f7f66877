/*
 * Frames a settings page: the subpage key decides the translated title, the route given to the
 * header menu and its help feature, and the children go in a scrolling column below.
 */
import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import type { DocFeature } from '@/lib/doc-url'
import { routes } from '@/navigation/routes'

export interface SettingsPageFrameProps {
  page: SettingsSubpage
  /** The page's own name, unless this says otherwise. */
  title?: string
  /**
   * Laid out inside the container named panel, whose width the variants in MENU_IN_ROW measure.
   * Content placed outside the scroll area would not respond to it.
   */
  children: ReactNode
}

/**
 * A page without an entry here passes undefined as the header menu's helpFeature, which is why the
 * record is Partial.
 */
const HELP_FEATURES: Partial<Record<SettingsSubpage, DocFeature>> = {
  app: 'app-settings',
  appearance: 'themes',
  labels: 'labels',
  permissions: 'permissions',
  preferences: 'preferences',
  workspace: 'workspaces',
}

/** What all settings pages have in common: a header, and a column of sections that scrolls. */
export function SettingsPageFrame({ page, title, children }: SettingsPageFrameProps) {
  const { t } = useTranslation()
  return (
    <div className="flex h-full flex-col">
      <PanelHeader
        title={title ?? t(`settings.${page}.title`)}
        actions={<HeaderMenu route={routes.view.settings(page)} helpFeature={HELP_FEATURES[page]} />}
      />
      <ScrollArea className="@container/panel flex-1">
        <div className="mx-auto flex max-w-3xl flex-col gap-8 p-5">{children}</div>
      </ScrollArea>
    </div>
  )
}
