import type { PageLink } from '../shell/page/page-link'
import type { BrowserToolbarApi } from '../transport/pane-view'
import type { MainProcess } from './main-process'
import { openPaneView } from './pane-view'

/** What the page in a pane's own window sees: it needs no server. */
export function openToolbarBridge(link: PageLink): BrowserToolbarApi {
  const main = link as MainProcess
  const instanceId = new URLSearchParams(location.search).get('instanceId') ?? ''
  return {
    instanceId,
    ...openPaneView(main),
    navigate: (text) => main.call('toolbar:navigate', instanceId, text),
    goBack: () => main.call('toolbar:goBack', instanceId),
    goForward: () => main.call('toolbar:goForward', instanceId),
    reload: () => main.call('toolbar:reload', instanceId),
    stop: () => main.call('toolbar:stop', instanceId),
    setMenuGeometry: (open, height = 0) => main.call('toolbar:setMenuGeometry', instanceId, open, height),
    toggleDockExpanded: () => main.call('toolbar:toggleDockExpanded', instanceId),
    hideWindow: () => main.call('toolbar:hideWindow', instanceId),
    closeWindowEntirely: () => main.call('toolbar:closeWindowEntirely', instanceId),
    onStateUpdate(callback) {
      const undo = main.on('toolbar:state', callback)
      // Whoever listens from now on wants to know how things are.
      main.call('toolbar:ready', instanceId).catch(() => {
        // The window is about to close.
      })
      return undo
    },
    onThemeColor: (callback) => main.on('toolbar:themeColor', callback),
    onForceCloseMenu: (callback) => main.on('toolbar:closeMenu', callback),
  }
}
