/*
 * Fills an empty list with a screen that offers up to two ways on: a help page, and a popover that
 * asks an agent to make the first item. Icon, title and description pass straight through to
 * `EntityListEmptyScreen`, while the buttons become its children.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { workspaceFolderAtom } from '@/atoms/window-state'
import { getEditConfig, type EditContextKey } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { getDocUrl, type DocFeature } from '@/lib/doc-url'
import { openOutside } from '@/operations/open-url'
import { EntityListEmptyScreen, type EntityListEmptyScreenProps } from './EntityListEmptyScreen'

/**
 * `children` is left out because the component fills that place itself with the two buttons.
 */
export interface EmptyEntityListProps extends Omit<EntityListEmptyScreenProps, 'children'> {
  helpFeature: DocFeature
  addLabel: string
  /** What the agent is told that makes the first one. */
  addContext: EditContextKey
}

/** A list of things that an agent can make, while there are none. */
export function EmptyEntityList({ helpFeature, addLabel, addContext, ...screen }: EmptyEntityListProps) {
  const { t } = useTranslation()
  const folder = useAtomValue(workspaceFolderAtom)
  const helpUrl = getDocUrl(helpFeature)
  // Each button has its own condition: the first needs a help address, the second a workspace
  // folder, from which the popover's settings are made.
  return (
    <EntityListEmptyScreen {...screen}>
      {helpUrl && (
        <Button variant="ghost" type="button" onClick={() => openOutside(helpUrl)}>
          {t('common.learnMore')}
        </Button>
      )}
      {folder && (
        <EditPopover
          {...getEditConfig(addContext, folder, t)}
          isAddition
          align="center"
          trigger={
            <Button variant="outline" type="button">
              {addLabel}
            </Button>
          }
        />
      )}
    </EntityListEmptyScreen>
  )
}
