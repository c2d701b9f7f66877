/*
 * Checks the shortcut table together with the functions that match, display, arbitrate and act on
 * shortcuts. It works on plain objects, a fresh registry and a fresh jotai store, and renders no
 * component. The platform is passed to the matching and display functions as an argument, so the
 * Mac result and the other one are both checked on the same machine.
 */
import { LOCALE_REGISTRY } from '@lumet/shared/i18n/languages'
import { modals } from '@lumet/ui/lib/window-layers'
import { createStore } from 'jotai'
import { expect, test, vi } from 'vitest'
import { panelStackAtom, pushPanelAtom } from '@/navigation/panel-stack'
import { createActionRegistry } from './action-registry'
import { getActionTextKey } from './action-text'
import { actionList } from './actions'
import { formatHotkey, matchesHotkey } from './hotkeys'
import { evaluateWhen, type KeybindingContext } from './keybinding-context'
import { closeWhatIsOnTop } from './use-window-close'

const press = (key: string, code: string, held: ('meta' | 'ctrl' | 'shift' | 'alt')[] = []) => ({
  key,
  code,
  metaKey: held.includes('meta'),
  ctrlKey: held.includes('ctrl'),
  shiftKey: held.includes('shift'),
  altKey: held.includes('alt'),
})

// Columns are the hotkey, the press, the result on a Mac and the result elsewhere. Ctrl and
// Command held together match on both, because only the platform's own "mod" key is compared.
// Shift and Alt have to agree exactly, which is why the last row fails.
test.each([
  ['mod+a', press('a', 'KeyA', ['meta']), true, false],
  ['mod+a', press('a', 'KeyA', ['ctrl']), false, true],
  ['mod+a', press('a', 'KeyA', ['ctrl', 'meta']), true, true],
  ['mod+a', press('a', 'KeyA', ['ctrl', 'meta', 'alt']), false, false],
  // Letters go by what they write, marks by their place.
  ['mod+q', press('q', 'KeyA', ['ctrl']), false, true],
  ['mod+shift+g', press('G', 'KeyG', ['ctrl', 'shift']), false, true],
  ['mod+shift+]', press('}', 'BracketRight', ['ctrl', 'shift']), false, true],
  ['mod+]', press('}', 'BracketRight', ['ctrl', 'shift']), false, false],
])('%s with %o: on a Mac %s, elsewhere %s', (hotkey, event, onMac, elsewhere) => {
  expect([matchesHotkey(event, hotkey, true), matchesHotkey(event, hotkey, false)]).toEqual([
    onMac,
    elsewhere,
  ])
})

test('keys are shown as the system writes them', () => {
  const shown = ['mod+shift+n', 'mod+left', 'shift+tab', 'escape', 'mod+,']
  expect(shown.map((hotkey) => formatHotkey(hotkey, true))).toEqual(['⌘⇧N', '⌘←', '⇧Tab', 'Esc', '⌘,'])
  expect(shown.map((hotkey) => formatHotkey(hotkey, false))).toEqual([
    'Ctrl+Shift+N',
    'Ctrl+←',
    'Shift+Tab',
    'Esc',
    'Ctrl+,',
  ])
})

// The text key comes from the part of the id after the dot, so a new action needs an English
// message of that name or an entry in KEYS.
test('every shortcut is called something', () => {
  const keys = actionList.map(({ id }) => getActionTextKey(id))
  expect(keys.filter((key) => !(key in LOCALE_REGISTRY.en.messages))).toEqual([])
})

test('a condition joins the names of the context', () => {
  // The names left out read as undefined, which counts as false, just like a name that does not
  // exist.
  const context = { inputFocus: false, menuOpen: true, chatFocus: true } as KeybindingContext
  const holds = (when?: string) => evaluateWhen(when, context)
  expect([undefined, '!inputFocus', 'inputFocus && !menuOpen || chatFocus', '!unknown'].map(holds)).toEqual([
    true,
    true,
    true,
    true,
  ])
  // An empty condition is not the same as none: it splits into one empty term, which names nothing
  // and so fails.
  expect(['', 'chatFocus && !menuOpen', 'unknown'].map(holds)).toEqual([false, false, false])
})

test('of several handlers the first that can act does, until it is gone', () => {
  const { register, execute, userOverrides, getHotkeyDisplay } = createActionRegistry()
  const said = vi.fn<(what: string) => void>()
  let isOn = true
  const undo = register({ actionId: 'app.quit', handler: () => said('first'), enabled: () => isOn })
  register({ actionId: 'app.quit', handler: () => said('second') })
  execute('app.quit')
  isOn = false
  execute('app.quit')
  isOn = true
  undo()
  execute('app.quit')
  // "second" comes twice for different reasons: first because the earlier handler is disabled,
  // then because it is unregistered although isOn is true again.
  expect(said.mock.calls.flat()).toEqual(['first', 'second', 'second'])
  userOverrides.set('app.quit', null)
  expect(getHotkeyDisplay('app.quit')).toBeNull()
})

test('the close key closes a dialog, then the panels, and then the window', () => {
  const store = createStore()
  store.set(pushPanelAtom, { route: 'settings' })
  // The callback takes the modal off the list itself. It may refer to undo because it runs at
  // closing, after the assignment.
  const undo = modals.registerModal(() => undo())
  // Each pair is what the call returned and how many panels are left. The final false is what
  // makes useWindowCloseHandler close the window.
  const left = [1, 2, 3].map(() => [closeWhatIsOnTop(store), store.get(panelStackAtom).length])
  expect(left).toEqual([
    [true, 1],
    [true, 0],
    [false, 0],
  ])
})
