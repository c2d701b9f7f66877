import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { WINDOW_DRAG } from '@lumet/shared/protocol/contracts/window-drag'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { WindowHost } from './desktop-host'
import { findOwnWindow } from './own-window'

interface Point {
  x: number
  y: number
}

/** For pages that let the user move their window by an area of their own. */
export function registerWindowDragGuiHandlers(server: RpcServer, { windows }: WindowHost): void {
  /** For each window, what has to be added to the pointer's place to get the window's. */
  const drags = new Map<number, Promise<Point>>()

  registerHandlers(server, WINDOW_DRAG, {
    beginWindowDrag: (ctx, x, y) => {
      const own = findOwnWindow(windows, ctx)
      if (!own || !Number.isFinite(x) || !Number.isFinite(y)) return
      drags.set(
        own.id,
        own.bounds().then((bounds) => ({ x: bounds.x - x, y: bounds.y - y })),
      )
    },
    moveWindowDrag: async (ctx, x, y) => {
      const own = findOwnWindow(windows, ctx)
      const drag = own && drags.get(own.id)
      if (!drag || !Number.isFinite(x) || !Number.isFinite(y)) return
      const offset = await drag
      own.setBounds({ x: Math.round(offset.x + x), y: Math.round(offset.y + y) })
    },
    endWindowDrag: ({ webContentsId }) => {
      if (webContentsId !== null) drags.delete(webContentsId)
    },
  })
}
