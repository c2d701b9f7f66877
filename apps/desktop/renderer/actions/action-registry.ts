import { modals } from '@lumet/ui/lib/window-layers'
import { actionList, actions, type ActionDefinition, type ActionId } from './actions'
import { formatHotkey, matchesHotkey } from './hotkeys'
import { evaluateWhen, getKeybindingContext } from './keybinding-context'

export interface ActionHandler {
  actionId: ActionId
  handler: () => void
  /** Without it, always. */
  enabled?: () => boolean
}

export interface ActionRegistry {
  /** Gives back its undo. */
  register: (handler: ActionHandler) => () => void
  /** Does it, whatever its key and the state of the page. */
  execute: (id: ActionId) => void
  getHotkey: (id: ActionId) => string | null
  getHotkeyDisplay: (id: ActionId) => string | null
  getAction: (id: ActionId) => ActionDefinition
  /** Null takes an action its key. */
  userOverrides: Map<ActionId, string | null>
  handleKey: (event: KeyboardEvent) => void
}

/** The others change what lies under an open dialog, where nobody sees it and the dialog's text would go. */
const WORK_OVER_DIALOGS: readonly ActionId[] = ['app.toggleTheme', 'app.newWindow', 'app.quit']

/** They lead out of a web page that is shown beside the app's own things, where Tab goes from link to link. */
const WAYS_OUT: readonly ActionId[] = ['nav.focusSidebar', 'nav.focusNavigator', 'nav.focusChat']

/** All other keys typed into a web page are for that page. */
function hasOwnKeys(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches('[data-own-keys]')
}

/** Nothing in it is drawn, so a component that registers redraws nothing. */
export function createActionRegistry(): ActionRegistry {
  const handlers: ActionHandler[] = []
  const userOverrides = new Map<ActionId, string | null>()
  const findHandler = (id: ActionId) =>
    handlers.find(({ actionId, enabled }) => actionId === id && (enabled?.() ?? true))
  const getHotkey = (id: ActionId) => {
    const own = userOverrides.get(id)
    return own === undefined ? actions[id].defaultHotkey : own
  }
  return {
    register(handler) {
      handlers.push(handler)
      return () => {
        const place = handlers.indexOf(handler)
        if (place >= 0) handlers.splice(place, 1)
      }
    },
    execute: (id) => findHandler(id)?.handler(),
    getHotkey,
    getHotkeyDisplay(id) {
      const hotkey = getHotkey(id)
      return hotkey && formatHotkey(hotkey)
    },
    getAction: (id) => actions[id],
    userOverrides,
    handleKey(event) {
      // The keys of an input method write a word.
      if (event.isComposing) return
      const isInWebPage = hasOwnKeys(event.target)
      const matching = actionList.filter(({ id }) => {
        const hotkey = getHotkey(id)
        if (!hotkey || !matchesHotkey(event, hotkey)) return false
        if (isInWebPage && !WAYS_OUT.includes(id)) return false
        return !modals.hasOpenModals() || WORK_OVER_DIALOGS.includes(id)
      })
      if (matching.length === 0) return
      const context = getKeybindingContext(event)
      for (const { id, when } of matching) {
        const taker = evaluateWhen(when, context) ? findHandler(id) : undefined
        if (!taker) continue
        event.preventDefault()
        event.stopPropagation()
        return taker.handler()
      }
    },
  }
}
