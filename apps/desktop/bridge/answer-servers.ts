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

/** Does for the window's servers what must happen where the user sits. */
export function answerServers(client: TransportClient, main: MainProcess): void {
  client.handleCapability(CLIENT_OPEN_EXTERNAL, (url) => openExternal(main, url as string))
  client.handleCapability(CLIENT_OPEN_PATH, (path) => main.call('shell:openPath', path as string))
  client.handleCapability(CLIENT_SHOW_IN_FOLDER, (path) => main.call('shell:showItem', path as string))
  client.handleCapability(CLIENT_CONFIRM_DIALOG, (spec) =>
    main.call('dialog:confirm', spec as ConfirmDialogSpec),
  )
  client.handleCapability(CLIENT_OPEN_FILE_DIALOG, (spec) =>
    main.call('dialog:openFile', spec as FileDialogSpec),
  )
}

/** The address comes from a server that may be another's. */
export async function openExternal(main: MainProcess, url: string): Promise<void> {
  const urlClass = classifyExternalUrl(url)
  if (urlClass.kind === 'dangerous') throw new Error(`Refused to open URL: ${urlClass.reason}`)
  await main.call('shell:openExternal', url)
}
