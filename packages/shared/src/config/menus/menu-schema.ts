export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'zoomIn'
  | 'zoomOut'
  | 'resetZoom'
  | 'minimize'
  | 'zoom'

interface ShownItem {
  labelKey: string
  /** Of lucide's icons. */
  icon: string
  shortcutDisplayMac?: string
  shortcutDisplayOther?: string
}

/** Done by the window's own page. */
export interface MenuItemAction extends ShownItem {
  type: 'action'
  id: 'toggleFocusMode' | 'toggleSidebar'
}
/** Done to the window by what it runs in. */
export interface MenuItemRole extends ShownItem {
  type: 'role'
  role: MenuRole
}
export type MenuItem = MenuItemAction | MenuItemRole | { type: 'separator' }

export interface MenuSection {
  id: string
  labelKey: string
  icon: string
  items: MenuItem[]
}

const role = (
  role: MenuRole,
  icon: string,
  shortcutDisplayMac?: string,
  shortcutDisplayOther?: string,
  labelKey = `menu.${role}`,
): MenuItemRole => ({ type: 'role', role, labelKey, icon, shortcutDisplayMac, shortcutDisplayOther })

const action = (
  id: MenuItemAction['id'],
  icon: string,
  onMac: string,
  elsewhere: string,
): MenuItemAction => ({
  type: 'action',
  id,
  labelKey: `menu.${id}`,
  icon,
  shortcutDisplayMac: onMac,
  shortcutDisplayOther: elsewhere,
})

const separator = { type: 'separator' } as const

const EDIT_MENU: MenuSection = {
  id: 'edit',
  labelKey: 'menu.edit',
  icon: 'Pencil',
  items: [
    role('undo', 'Undo2', '⌘Z', 'Ctrl+Z'),
    role('redo', 'Redo2', '⌘⇧Z', 'Ctrl+Shift+Z'),
    separator,
    role('cut', 'Scissors', '⌘X', 'Ctrl+X'),
    role('copy', 'Copy', '⌘C', 'Ctrl+C'),
    role('paste', 'ClipboardPaste', '⌘V', 'Ctrl+V'),
    separator,
    role('selectAll', 'TextSelect', '⌘A', 'Ctrl+A'),
  ],
}

const VIEW_MENU: MenuSection = {
  id: 'view',
  labelKey: 'menu.view',
  icon: 'Eye',
  items: [
    role('zoomIn', 'ZoomIn', '⌘+', 'Ctrl++'),
    role('zoomOut', 'ZoomOut', '⌘-', 'Ctrl+-'),
    role('resetZoom', 'RotateCcw', '⌘0', 'Ctrl+0'),
    separator,
    action('toggleFocusMode', 'Focus', '⌘.', 'Ctrl+.'),
    action('toggleSidebar', 'PanelLeft', '⌘B', 'Ctrl+B'),
  ],
}

const WINDOW_MENU: MenuSection = {
  id: 'window',
  labelKey: 'menu.window',
  icon: 'AppWindow',
  items: [
    role('minimize', 'Minimize2', '⌘M', ''),
    role('zoom', 'Maximize2', undefined, undefined, 'menu.maximize'),
  ],
}

export const MENU_SECTIONS: readonly MenuSection[] = [EDIT_MENU, VIEW_MENU, WINDOW_MENU]

export function getShortcutDisplay(item: MenuItemAction | MenuItemRole, isMac: boolean): string {
  return (isMac ? item.shortcutDisplayMac : item.shortcutDisplayOther) ?? ''
}
