/*
 * Puts the built-in browser together: its instances, the clipboard they share, and the operations
 * by which a page is worked. The operations of an instance are made at the first request and then
 * kept, so callers that ask for the same instance work with the same object. File addresses and
 * file paths go through the same path check.
 */
import { validateFilePath } from '@lumet/server-core/handlers/file-path-guard'
import type { BrowserPaneManager } from '@lumet/server-core/sessions/browser/browser-pane-manager'
import type { BrowserPageOperations } from '@lumet/shared/protocol/browser-page'
import { fileURLToPath } from 'node:url'
import type { Shell } from '../../shell/shell-types'
import type { WindowManager } from '../windows/window-manager'
import { BrowserInstances, type BrowserInstance } from './browser-instances'
import { createPageOperations } from './page/page-operations'
import { PaneClipboard } from './pane-clipboard'
import { createSessionBrowser } from './session-browser'
import { toAddress } from './typed-address'
import { untilLetGo } from './user-press'

export interface BuiltInBrowser {
  instances: BrowserInstances
  /** What the agents have of it. */
  forSessions: BrowserPaneManager
  operationsOf: (instance: BrowserInstance) => BrowserPageOperations
  clipboard: PaneClipboard
}

const MIN_SIZE = 200
const MAX_SIZE = 4000

export function createBuiltInBrowser(
  shell: Shell,
  windows: WindowManager,
  onLink: (url: string) => void,
): BuiltInBrowser {
  // Never resolves to false: a path that the check throws on, or an address that is no file
  // address, shows as a rejection.
  const allowFile = async (url: string) => {
    await validateFilePath(fileURLToPath(url))
    return true
  }
  const instances = new BrowserInstances({ shell, windows, allowFile, onLink })
  const clipboard = new PaneClipboard(shell)
  // Keyed weakly, so the kept operations don't hold on to an instance that is otherwise gone.
  const operations = new WeakMap<BrowserInstance, BrowserPageOperations>()

  const operationsOf = (instance: BrowserInstance): BrowserPageOperations => {
    const present = operations.get(instance)
    if (present) return present
    const { pane, refs, journal, downloads } = instance
    const host = {
      pane,
      toAddress: async (typed: string) => {
        const url = toAddress(typed)
        if (url.startsWith('file:')) await allowFile(url)
        return url
      },
      checkFile: (path: string) => validateFilePath(path),
      clipboard,
      resize: (width: number, height: number) => resize(instance, width, height),
      downloads: () => [...downloads.values()],
      untilLetGo: () => untilLetGo(instance),
      // Read anew at each call, unlike `pane` and `refs`, which are taken once when the operations
      // are made.
      hasCrashed: () => instance.hasCrashed,
      // Undefined means that no session is bound, which is not the same as a count of 0.
      agentTurn: () => (instance.info.boundSessionId === null ? undefined : instance.agentTurns),
    }
    const made = createPageOperations(host, refs, journal)
    operations.set(instance, made)
    return made
  }
  return { instances, forSessions: createSessionBrowser(instances, operationsOf), operationsOf, clipboard }
}

async function resize({ info, pane, ownWindow }: BrowserInstance, width: number, height: number) {
  for (const size of [width, height]) {
    // Written as a negation so that NaN is refused too. The check comes before the rounding: 199.6
    // fails, though it would round to 200.
    if (!(size >= MIN_SIZE && size <= MAX_SIZE)) {
      throw new Error(`A window is ${MIN_SIZE} to ${MAX_SIZE} pixels wide and high.`)
    }
  }
  // A docked page that is hidden may still be resized.
  if (info.presentation === 'docked' && info.isVisible) {
    throw new Error('The page stands beside a chat and has the size of its panel.')
  }
  const size = { width: Math.round(width), height: Math.round(height) }
  if (ownWindow) (await ownWindow).setBounds(size)
  else (await pane).resize(size.width, size.height)
  return size
}
