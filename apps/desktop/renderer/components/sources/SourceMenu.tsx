/*
 * Fills the shared entity menu for one source with its route, its folder and the text for
 * deletion. Unlike deleting, sending is optional, and both callbacks pass through unchanged.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useTranslation } from 'react-i18next'
import { EntityMenu } from '@/components/entity-list/EntityMenu'
import { routes } from '@/navigation/routes'

export interface SourceMenuProps {
  source: LoadedSource
  onDelete: () => void
  onSend?: () => void
}

export function SourceMenu({ source: { config, folderPath }, ...actions }: SourceMenuProps) {
  const { t } = useTranslation()
  return (
    <EntityMenu
      route={routes.view.sources({ sourceSlug: config.slug })}
      path={folderPath}
      deleteLabel={t('sidebarMenu.deleteSource')}
      {...actions}
    />
  )
}
