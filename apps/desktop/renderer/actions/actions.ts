/**
 * Holds the window's table of keyboard shortcuts and derives from it the id type, the typed list,
 * the lookup by id and the grouping by category. The rows are built by functions bound to a
 * category, and their literal ids become ActionId, so useAction rejects an unknown id when the
 * code is type-checked. Hotkeys and conditions are plain strings here; matchesHotkey and
 * evaluateWhen interpret them at a key press. Row order carries over into the list and decides the
 * order of the categories.
 */
export type ActionScope = 'global' | 'navigator' | 'chat' | 'sidebar'

export interface ActionDefinition {
  /**
   * A prefix, a dot and a name, as in 'app.quit'. The part after the dot also finds the translated
   * text, unless KEYS in action-text.ts has an entry for the id.
   */
  id: string
  label: string
  description?: string
  /** Parts in small letters joined by "+", the key last. "mod" is Command on a Mac, else Ctrl. */
  defaultHotkey: string | null
  /**
   * Independent of the id's prefix: 'app.quit' belongs to General and 'panel.focusNext' to
   * Navigation.
   */
  category: string
  scope?: ActionScope
  /** When its key counts: names of the keybinding context with "!", "&&" and "||". */
  when?: string
}

/**
 * The fields left out are those that define takes as arguments. As the extras are spread last,
 * allowing them here would let a row overwrite its own id or category.
 */
type Row = Omit<ActionDefinition, 'id' | 'label' | 'category' | 'defaultHotkey'>

/**
 * The first call fixes the category, the second makes a row. Id is a type parameter so that
 * 'app.quit' stays a literal type; declared as a plain string, it would turn ActionId into string.
 */
const define =
  (category: string) =>
  <Id extends string>(id: Id, label: string, defaultHotkey: string, more: Row = {}) => ({
    id,
    label,
    defaultHotkey,
    category,
    ...more,
  })
/**
 * These names become the keys of actionsByCategory, so rows made by the same helper end up in one
 * group.
 */
const general = define('General')
const navigation = define('Navigation')
const view = define('View')
const inNavigator = define('Navigator')
const chat = define('Chat')

/** Every shortcut of the window. Of two actions with the same key, the first that can act does. */
const rows = [
  general('app.newChat', 'New Chat', 'mod+n', { description: 'Create a new chat session' }),
  general('app.newChatInPanel', 'New Chat in Panel', 'mod+t', {
    description: 'Create a new chat session in a new panel',
  }),
  general('app.settings', 'Settings', 'mod+,', { description: 'Open application settings' }),
  general('app.toggleTheme', 'Toggle Theme', 'mod+shift+a', {
    description: 'Switch between light and dark mode',
  }),
  general('app.search', 'Search', 'mod+f', { description: 'Open search panel' }),
  general('app.keyboardShortcuts', 'Keyboard Shortcuts', 'mod+/', {
    description: 'Show keyboard shortcuts reference',
  }),
  general('app.newWindow', 'New Window', 'mod+shift+n', { description: 'Open a new window' }),
  general('app.quit', 'Quit', 'mod+q', { description: 'Quit the application' }),

  navigation('nav.focusSidebar', 'Focus Sidebar', 'mod+1'),
  navigation('nav.focusNavigator', 'Focus Navigator', 'mod+2'),
  navigation('nav.focusChat', 'Focus Chat', 'mod+3'),
  navigation('nav.nextZone', 'Focus Next Zone', 'tab', { when: '!inputFocus && !menuOpen' }),
  navigation('nav.goBack', 'Go Back', 'mod+[', { description: 'Navigate to previous session' }),
  navigation('nav.goForward', 'Go Forward', 'mod+]', { description: 'Navigate to next session' }),
  navigation('nav.goBackAlt', 'Go Back', 'mod+left', {
    description: 'Navigate to previous session (arrow key)',
    when: '!inputFocus',
  }),
  navigation('nav.goForwardAlt', 'Go Forward', 'mod+right', {
    description: 'Navigate to next session (arrow key)',
    when: '!inputFocus',
  }),

  view('view.toggleSidebar', 'Toggle Sidebar', 'mod+b'),
  view('view.toggleFocusMode', 'Toggle Focus Mode', 'mod+.', {
    description: 'Hide both sidebars for distraction-free work',
  }),

  inNavigator('navigator.selectAll', 'Select All', 'mod+a', {
    scope: 'navigator',
    when: 'navigatorFocus && !inputFocus && !menuOpen',
  }),
  inNavigator('navigator.clearSelection', 'Clear Selection', 'escape', {
    scope: 'navigator',
    when: 'navigatorFocus && !menuOpen',
  }),

  navigation('panel.focusNext', 'Focus Next Panel', 'mod+shift+]', {
    description: 'Move focus to the next panel',
  }),
  navigation('panel.focusPrev', 'Focus Previous Panel', 'mod+shift+[', {
    description: 'Move focus to the previous panel',
  }),

  chat('chat.stopProcessing', 'Stop Processing', 'escape', {
    description: 'Cancel the current agent task (double-press)',
    scope: 'chat',
    when: '!hasSelection',
  }),
  chat('chat.cyclePermissionMode', 'Cycle Permission Mode', 'shift+tab', {
    description: 'Switch between YOLO, Plan mode, Ask before edits, and Edit automatically',
    when: '!inputFocus && !menuOpen',
  }),
  chat('chat.nextSearchMatch', 'Next Search Match', 'mod+g'),
  chat('chat.prevSearchMatch', 'Previous Search Match', 'mod+shift+g'),
]

/**
 * Works because rows has no type annotation: annotating it as ActionDefinition[] would widen the
 * ids to string.
 */
export type ActionId = (typeof rows)[number]['id']

/**
 * The same array under a wider type: optional fields such as "when" can be read on every entry,
 * and the compiler checks the rows against ActionDefinition.
 */
export const actionList: readonly (ActionDefinition & { id: ActionId })[] = rows

/**
 * The cast is needed because Object.fromEntries forgets which keys it was given. Ids have to be
 * unique: of two rows with one id, the later would win here while the list kept both.
 */
export const actions = Object.fromEntries(actionList.map((action) => [action.id, action])) as Record<
  ActionId,
  ActionDefinition & { id: ActionId }
>

/**
 * A Set keeps the order of first appearance, so the groups run General, Navigation, View,
 * Navigator, Chat. The panel rows stand further down the table but still join Navigation, after
 * its eight "nav" rows.
 */
export const actionsByCategory: ReadonlyMap<string, readonly ActionDefinition[]> = new Map(
  [...new Set(actionList.map(({ category }) => category))].map((category) => [
    category,
    actionList.filter((action) => action.category === category),
  ]),
)
