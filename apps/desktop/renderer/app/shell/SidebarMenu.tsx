/*
 * Builds the menu items for each kind of sidebar entry. The type field picks the variant, and with
 * it the callbacks that the caller has to supply. The item and separator components come from
 * useMenuComponents, so the same body fits whichever menu provides them; both the new chat button
 * and the entry menus wrap it in ContextMenuProvider. DeleteItem and HelpItem add the closing
 * items and bring their own separators.
 */
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { AppWindow, CheckCheck, ExternalLink, Plus, Settings2, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { getDocUrl, type DocFeature } from '@/lib/doc-url'
import { routes } from '@/navigation/routes'
import { openOutside } from '@/operations/open-url'

type SourceType = 'api' | 'mcp' | 'local'

/**
 * A union by type, so each caller must hand over exactly the actions its menu shows. A new variant
 * needs a case in the switch below.
 */
export type SidebarMenuProps =
  | { type: 'newSession' }
  | { type: 'allSessions'; onMarkAllRead: () => void; onConfigureStatuses: () => void }
  | { type: 'flagged' | 'status'; onConfigureStatuses: () => void }
  | { type: 'skills'; onAddSkill: () => void }
  | { type: 'automations'; onAddAutomation: () => void }
  | { type: 'sources'; sourceType?: SourceType; onAddSource: () => void }
  | {
      type: 'labels'
      /** Absent for the heading over all labels. */
      labelId?: string
      /**
       * Gets the label the menu belongs to as the parent of the new one, or undefined from the
       * heading.
       */
      onAddLabel: (parentId?: string) => void
      onConfigureLabels: (labelId?: string) => void
      onDeleteLabel: (labelId: string) => void
    }
  | { type: 'views'; viewId?: string; onConfigureViews: () => void; onDeleteView: (viewId: string) => void }

/**
 * Needs one text for each SourceType, since the menu looks it up by that key.
 */
const SOURCE_HELP = {
  api: 'sidebarMenu.learnMoreApis',
  mcp: 'sidebarMenu.learnMoreMcp',
  local: 'sidebarMenu.learnMoreLocalFolders',
}

/** The body of the menu of a sidebar entry, for a dropdown or a context menu. */
export function SidebarMenu(menu: SidebarMenuProps) {
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  switch (menu.type) {
    // Needs no callback: the item builds a deep link into the app and hands it to openOutside. The
    // window query is appended by hand, which counts on the route having no query of its own.
    case 'newSession':
      return (
        <MenuItem
          onClick={() => openOutside(`${DEEP_LINK_SCHEME}://${routes.action.newSession()}?window=focused`)}
        >
          <AppWindow /> {t('sidebarMenu.openInNewWindow')}
        </MenuItem>
      )
    // These three share the item for configuring statuses; only allSessions puts marking all as
    // read above it.
    case 'allSessions':
    case 'flagged':
    case 'status':
      return (
        <>
          {menu.type === 'allSessions' && (
            <>
              <MenuItem onClick={menu.onMarkAllRead}>
                <CheckCheck /> {t('sidebarMenu.markAllRead')}
              </MenuItem>
              <Separator />
            </>
          )}
          <MenuItem onClick={menu.onConfigureStatuses}>
            <Settings2 /> {t('sidebarMenu.configureStatuses')}
          </MenuItem>
        </>
      )
    case 'skills':
      return (
        <MenuItem onClick={menu.onAddSkill}>
          <Plus /> {t('sidebarMenu.addSkill')}
        </MenuItem>
      )
    case 'automations':
      return (
        <>
          <MenuItem onClick={menu.onAddAutomation}>
            <Plus /> {t('sidebarMenu.addAutomation')}
          </MenuItem>
          <HelpItem feature="automations" text={t('sidebarMenu.learnMoreAutomations')} />
        </>
      )
    case 'sources': {
      // With "api" the help item uses the feature "sources-api" and the text for APIs. Without a
      // type both fall back to the general ones.
      const { sourceType } = menu
      return (
        <>
          <MenuItem onClick={menu.onAddSource}>
            <Plus /> {t('sidebarMenu.addSource')}
          </MenuItem>
          <HelpItem
            feature={sourceType ? `sources-${sourceType}` : 'sources'}
            text={t(sourceType ? SOURCE_HELP[sourceType] : 'sidebarMenu.learnMoreSources')}
          />
        </>
      )
    }
    case 'labels': {
      // The id decides what the menu acts on. With one, adding and editing refer to that label and
      // it can be deleted; without one, both get undefined and there is no delete item.
      const { labelId } = menu
      return (
        <>
          <MenuItem onClick={() => menu.onAddLabel(labelId)}>
            <Plus /> {t('sidebarMenu.addNewLabel')}
          </MenuItem>
          <MenuItem onClick={() => menu.onConfigureLabels(labelId)}>
            <Settings2 /> {t('sidebarMenu.editLabels')}
          </MenuItem>
          {labelId && (
            <DeleteItem text={t('sidebarMenu.deleteLabel')} onClick={() => menu.onDeleteLabel(labelId)} />
          )}
        </>
      )
    }
    case 'views': {
      // Editing takes no id here, unlike for labels, so only the delete item depends on it.
      const { viewId } = menu
      return (
        <>
          <MenuItem onClick={menu.onConfigureViews}>
            <Settings2 /> {t('sidebarMenu.editViews')}
          </MenuItem>
          {viewId && (
            <DeleteItem text={t('sidebarMenu.deleteView')} onClick={() => menu.onDeleteView(viewId)} />
          )}
        </>
      )
    }
  }
}

/**
 * The separator belongs to the item, so a menu without deletion ends without a stray line.
 */
function DeleteItem({ text, onClick }: { text: string; onClick: () => void }) {
  const { MenuItem, Separator } = useMenuComponents()
  return (
    <>
      <Separator />
      <MenuItem variant="destructive" onClick={onClick}>
        <Trash2 /> {text}
      </MenuItem>
    </>
  )
}

function HelpItem({ feature, text }: { feature: DocFeature; text: string }) {
  const { MenuItem, Separator } = useMenuComponents()
  const url = getDocUrl(feature)
  // No page for the feature means no item and no separator either.
  if (!url) return null
  return (
    <>
      <Separator />
      <MenuItem onClick={() => openOutside(url)}>
        <ExternalLink /> {text}
      </MenuItem>
    </>
  )
}
