/** Where the text's key does not end like the action's id. */
const KEYS: Record<string, string> = {
  'nav.nextZone': 'focusNextZone',
  'nav.goBackAlt': 'goBack',
  'nav.goForwardAlt': 'goForward',
  'panel.focusNext': 'focusNextPanel',
  'panel.focusPrev': 'focusPrevPanel',
}

/** What the action is called in the language of the window. */
export const getActionTextKey = (id: string) => `shortcuts.action.${KEYS[id] ?? id.split('.')[1]}`
