/*
 * Draws the application's menu from fixed entries, the sections of the shared menu schema, the
 * settings pages and the help links. Most entries act as soon as they are chosen, but the schema's
 * role commands, such as cut and paste, depend on the focus and the mark. For them, the press on
 * the button notes both, `run` stores the command, and `returnFocus` restores focus and mark when
 * the menu closes and only then calls it.
 */
import { BRAND } from '@lumet/shared/config/branding'
import {
  getShortcutDisplay,
  MENU_SECTIONS,
  type MenuItem,
  type MenuItemAction,
  type MenuRole,
} from '@lumet/shared/config/menus/menu-schema'
import {
  DropdownMenu,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
  StyledDropdownMenuSubContent,
  StyledDropdownMenuSubTrigger,
} from '@lumet/ui/controls/StyledDropdown'
import { useLoaded } from '@lumet/ui/lib/use-loaded'
import { Bug, ExternalLink, LifeBuoy, LogOut, Settings, SquarePen } from 'lucide-react'
import { memo, useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { ActionMenuItem } from '@/components/ui/ActionMenuItem'
import type { ActionId } from '@/actions/actions'
import { useActionRegistry } from '@/actions/use-action'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { SETTINGS_ICONS } from '@/components/icons/settings-icons'
import { PanelHeaderCenterButton } from '@/components/ui/PanelHeaderCenterButton'
import { isMac } from '@/lib/platform'
import { navigate, routes } from '@/navigation/navigate'
import { openOutside } from '@/operations/open-url'
import { getSettingsItems } from '@/pages/settings/settings-items'
import { AboutDialog } from './AboutDialog'
import { MENU_ICONS } from './menu-icons'

/**
 * Typed as a `Record` over the schema's ids, so a new id there doesn't compile until it has an
 * action here.
 */
const ACTIONS: Record<MenuItemAction['id'], ActionId> = {
  toggleFocusMode: 'view.toggleFocusMode',
  toggleSidebar: 'view.toggleSidebar',
}

/**
 * Complete by its type, like `ACTIONS`. `zoom` concerns the size of the window and goes to
 * `menuMaximize`, whereas `zoomIn`, `zoomOut` and `resetZoom` go to the zoom calls.
 */
const ROLES: Record<MenuRole, () => Promise<void>> = {
  undo: () => window.desktopApi.menuUndo(),
  redo: () => window.desktopApi.menuRedo(),
  cut: () => window.desktopApi.menuCut(),
  copy: () => window.desktopApi.menuCopy(),
  paste: () => window.desktopApi.menuPaste(),
  selectAll: () => window.desktopApi.menuSelectAll(),
  zoomIn: () => window.desktopApi.menuZoomIn(),
  zoomOut: () => window.desktopApi.menuZoomOut(),
  resetZoom: () => window.desktopApi.menuZoomReset(),
  minimize: () => window.desktopApi.menuMinimize(),
  zoom: () => window.desktopApi.menuMaximize(),
}

/**
 * Stands outside the component, so that `useLoaded` gets the same function on every render.
 */
const loadDebugMode = () => window.desktopApi.isDebugMode()

/** The application's menu, behind its sign. */
export const LogoMenu = memo(function LogoMenu() {
  const { t } = useTranslation()
  const { execute } = useActionRegistry()
  const [isAboutOpen, setAboutOpen] = useState(false)
  const { value: isDebugMode } = useLoaded('debug mode', loadDebugMode)
  // Undo, cut and paste are meant for the field in which one was writing.
  const lastFocus = useRef<Element | null>(null)
  const lastMark = useRef<Range>(undefined)
  // Has to run before the press moves the focus to the button. That is why it hangs on the capture
  // phase of `pointerdown`, which comes before the focus changes.
  const noteText = () => {
    lastFocus.current = document.activeElement
    const selection = getSelection()
    // A collapsed selection is only a caret and counts as no mark, which also clears the one noted
    // at an earlier press. The clone keeps its ends when the selection itself changes while the
    // menu is open.
    lastMark.current = selection?.isCollapsed === false ? selection.getRangeAt(0).cloneRange() : undefined
  }
  // The command that waits for the menu to close. With null, the menu was left without choosing a
  // role.
  const runLater = useRef<(() => void) | null>(null)
  const run = (item: MenuItem) => {
    // Goes through the registry at once, since it needs neither the old focus nor the mark.
    if (item.type === 'action') execute(ACTIONS[item.id])
    // Only stored here: called now, while the menu still has the focus, cut or paste would miss
    // the field.
    if (item.type === 'role') runLater.current = () => void ROLES[item.role]()
  }
  const returnFocus = (event: Event) => {
    // Both are read and then cleared before anything else, so that a later closing without a
    // choice can't repeat the command.
    const [element, command] = [lastFocus.current, runLater.current]
    lastFocus.current = runLater.current = null
    // Without a stored command the menu may put the focus where it does by default.
    if (!command) return
    // Otherwise the menu would move the focus itself, away from the element that gets it back on
    // the next line.
    event.preventDefault()
    if (element instanceof HTMLElement) element.focus()
    // The chat's field has taken the focus meanwhile, and the mark from what is to be cut or copied.
    if (lastMark.current && !element?.matches('input, textarea')) {
      // Browsers ignore `addRange` while the selection already holds another range, so the old one
      // has to go first. Inputs and textareas are left out above because they keep a selection of
      // their own, which the page's ranges don't describe.
      getSelection()?.removeAllRanges()
      getSelection()?.addRange(lastMark.current)
    }
    // Comes last, as it acts on what has the focus and the mark at this moment. Say a word in a
    // message is marked and Copy is chosen: the range is put back first, and then that word is
    // copied.
    command()
  }
  // Filled into the labels for About and Quit, whose translations take the name as a parameter.
  const appName = { appName: BRAND.appName }

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <PanelHeaderCenterButton
            icon={<RozavUvorarSymbol className="size-4" />}
            aria-label={t('menu.lumetMenu')}
            onPointerDownCapture={noteText}
          />
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent align="start" minWidth="min-w-52" onCloseAutoFocus={returnFocus}>
          <ActionMenuItem action="app.newChat">
            <SquarePen />
            {t('menu.newChat')}
          </ActionMenuItem>
          <ActionMenuItem action="app.newWindow">
            {drawIcon('AppWindow')}
            {t('menu.newWindow')}
          </ActionMenuItem>
          <StyledDropdownMenuSeparator />
          {MENU_SECTIONS.map(({ id, labelKey, icon, items }) => (
            <Submenu key={id} icon={drawIcon(icon)} label={t(labelKey)}>
              {items.map((item, i) =>
                item.type === 'separator' ? (
                  <StyledDropdownMenuSeparator key={i} />
                ) : (
                  <StyledDropdownMenuItem key={i} onSelect={() => run(item)}>
                    {drawIcon(item.icon)}
                    {t(item.labelKey)}
                    <DropdownMenuShortcut>{getShortcutDisplay(item, isMac)}</DropdownMenuShortcut>
                  </StyledDropdownMenuItem>
                ),
              )}
            </Submenu>
          ))}
          <StyledDropdownMenuSeparator />
          <Submenu icon={<Settings />} label={t('sidebar.settings')}>
            <ActionMenuItem action="app.settings">{t('menu.settings')}</ActionMenuItem>
            <StyledDropdownMenuSeparator />
            {getSettingsItems().map(({ id, labelKey }) => {
              // The capital matters: JSX takes a tag in lower case for an HTML element. Each
              // settings page needs an entry in `SETTINGS_ICONS`, as there is no fallback here.
              const Icon = SETTINGS_ICONS[id]
              return (
                <StyledDropdownMenuItem key={id} onSelect={() => navigate(routes.view.settings(id))}>
                  <Icon className="size-3.5" />
                  {t(labelKey)}
                </StyledDropdownMenuItem>
              )
            })}
          </Submenu>
          <Submenu icon={<LifeBuoy />} label={t('menu.help')}>
            {BRAND.helpMenuLinks.map(({ labelKey, url, icon }) => (
              <StyledDropdownMenuItem key={url} onSelect={() => openOutside(url)}>
                {drawIcon(icon) ?? <ExternalLink />}
                {t(labelKey)}
                <ExternalLink className="ml-auto opacity-50" />
              </StyledDropdownMenuItem>
            ))}
            {BRAND.helpMenuLinks.length > 0 && <StyledDropdownMenuSeparator />}
            <ActionMenuItem action="app.keyboardShortcuts">{t('menu.keyboardShortcuts')}</ActionMenuItem>
            <StyledDropdownMenuSeparator />
            <StyledDropdownMenuItem onSelect={() => setAboutOpen(true)}>
              {t('menu.aboutRozavUvorar', appName)}
            </StyledDropdownMenuItem>
          </Submenu>
          {isDebugMode && (
            <Submenu icon={<Bug />} label="Debug">
              <StyledDropdownMenuItem onSelect={() => void window.desktopApi.menuToggleDevTools()}>
                Toggle DevTools
                <DropdownMenuShortcut>{isMac ? '⌥⌘I' : 'Ctrl+Shift+I'}</DropdownMenuShortcut>
              </StyledDropdownMenuItem>
            </Submenu>
          )}
          <StyledDropdownMenuSeparator />
          <ActionMenuItem action="app.quit">
            <LogOut />
            {t('menu.quitRozavUvorar', appName)}
          </ActionMenuItem>
        </StyledDropdownMenuContent>
      </DropdownMenu>
      <AboutDialog open={isAboutOpen} onOpenChange={setAboutOpen} />
    </>
  )
})

/**
 * Gives undefined for a name that `MENU_ICONS` doesn't have. The entry is then drawn without an
 * icon, or with the caller's own choice behind `??`, as the help links do.
 */
function drawIcon(name: string): ReactNode {
  const Icon = MENU_ICONS[name]
  return Icon && <Icon />
}

function Submenu({ icon, label, children }: { icon: ReactNode; label: string; children: ReactNode }) {
  return (
    <DropdownMenuSub>
      <StyledDropdownMenuSubTrigger>
        {icon}
        {label}
      </StyledDropdownMenuSubTrigger>
      <StyledDropdownMenuSubContent minWidth="min-w-48">{children}</StyledDropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
