import type { PaneView } from '../transport/pane-view'
import type { MainProcess } from './main-process'

export function openPaneView(main: MainProcess): PaneView {
  return Object.freeze({
    getPictureUrl: (id) => main.call('pane:getPictureUrl', id),
    sendInput: (id, event) => main.tell('pane:input', id, event),
    onPointer: (id, callback) =>
      main.on('pane:pointer', (paneId, pointer) => {
        if (paneId === id) callback(pointer)
      }),
    copy: (id, cut) => main.call('pane:copy', id, cut),
    resize: (id, width, height) => main.tell('pane:resize', id, width, height),
  } satisfies PaneView)
}
