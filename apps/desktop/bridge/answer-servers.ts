/*
 * Registers what the window does when one of its servers asks for a link, a file or a dialog, and
 * passes each request on to the main process. Where a capability has a third argument, that one
 * answers a server on another machine. The dialogs have none, so such a server may still ask the
 * user.
 */
import {
  CLIENT_CONFIRM_DIALOG,
  CLIENT_OPEN_EXTERNAL,
  CLIENT_OPEN_FILE_DIALOG,
  CLIENT_OPEN_PATH,
  CLIENT_SHOW_IN_FOLDER,
  type ConfirmDialogSpec,
  type FileDialogSpec,
} from '@lumet/shared/protocol/client-capabilities'
import { classifyExternalUrl } from '@lumet/shared/utils/external-url'
import type { TransportClient } from '../transport/transport-client'
import type { MainProcess } from './main-process'

/**
 * Does for the window's servers what must happen where the user sits. One on another machine has no files here, and
 * nobody may have clicked: it opens pages and letters only.
 */
export function answerServers(client: TransportClient, main: MainProcess): void {
  client.handleCapability(
    CLIENT_OPEN_EXTERNAL,
    (url) => openExternal(main, url as string),
    (url) => openPage(main, url as string),
  )
  client.handleCapability(CLIENT_OPEN_PATH, (path) => main.call('shell:openPath', path as string), refuse)
  client.handleCapability(
    CLIENT_SHOW_IN_FOLDER,
    (path) => main.call('shell:showItem', path as string),
    refuse,
  )
  client.handleCapability(CLIENT_CONFIRM_DIALOG, (spec) =>
    main.call('dialog:confirm', spec as ConfirmDialogSpec),
  )
  client.handleCapability(CLIENT_OPEN_FILE_DIALOG, (spec) =>
    main.call('dialog:openFile', spec as FileDialogSpec),
  )
}

function refuse(): never {
  throw new Error('This lies on the machine of the server')
}

export async function openPage(main: MainProcess, url: string): Promise<void> {
  if (!/^(https?|mailto):/i.test(url.trim())) throw new Error('A server may open web pages and letters only')
  await openExternal(main, url)
}

async function openExternal(main: MainProcess, url: string): Promise<void> {
  const urlClass = classifyExternalUrl(url)
  // Applies to local servers as well; the thrown text goes back as the reason.
  if (urlClass.kind === 'dangerous') throw new Error(`Refused to open URL: ${urlClass.reason}`)
  await main.call('shell:openExternal', url)
}
