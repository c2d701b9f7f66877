/*
 * Gives a page its access to browser panes by turning method calls into messages to the main
 * process. Requests with an answer use `call`, one-way ones use `tell`, and notices come back
 * through `hear`.
 */
import type { PaneView } from '../transport/pane-view'
import type { MainProcess } from './main-process'

export function openPaneView(main: MainProcess): PaneView {
  const hear = (
    name: 'pane:pointer' | 'pane:saved' | 'pane:notSaved' | 'pane:copied',
    id: string,
    callback: (text: string) => void,
  ) =>
    main.on(name, (paneId, text) => {
      // Notices of different panes share a name: a callback for pane `a` must skip what arrives
      // for pane `b`.
      if (paneId === id) callback(text)
    })
  return Object.freeze({
    getPictureUrl: (id) => main.call('pane:getPictureUrl', id),
    sendInput: (id, event) => main.tell('pane:input', id, event),
    onPointer: (id, callback) => hear('pane:pointer', id, callback),
    onSaved: (id, callback) => hear('pane:saved', id, callback),
    onNotSaved: (id, callback) => hear('pane:notSaved', id, callback),
    onCopied: (id, callback) => hear('pane:copied', id, callback),
    copy: (id, cut) => main.call('pane:copy', id, cut),
    resize: (id, width, height) => main.tell('pane:resize', id, width, height),
  } satisfies PaneView)
}
