/*
 * Each function here sends one request to the client with the given id through `invokeClient` and
 * waits for its answer. The two that open something turn a failure into a result, while the other
 * three let it reject, so their callers must handle it. Answers are cast to the expected type
 * without a check.
 */
import { errorText } from '@lumet/core/error-text'
import {
  CLIENT_CONFIRM_DIALOG,
  CLIENT_OPEN_EXTERNAL,
  CLIENT_OPEN_FILE_DIALOG,
  CLIENT_OPEN_PATH,
  CLIENT_SHOW_IN_FOLDER,
  type ConfirmDialogResult,
  type ConfirmDialogSpec,
  type FileDialogResult,
  type FileDialogSpec,
  type OpenPathResult,
} from '@lumet/shared/protocol/client-capabilities'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'

/** Never fails: a client that cannot open the address is told in the result. */
export async function requestClientOpenExternal(
  server: RpcServer,
  clientId: string,
  url: string,
): Promise<{ opened: boolean; error?: string }> {
  try {
    // The answer itself is not read: a call that resolves counts as opened.
    await server.invokeClient(clientId, CLIENT_OPEN_EXTERNAL, url)
    return { opened: true }
  } catch (error) {
    // Anything may be thrown, even `null`. An error without a code gives a text that begins with
    // `UNKNOWN: `.
    const code = (error as { code?: string | number } | null)?.code ?? 'UNKNOWN'
    return { opened: false, error: `${code}: ${errorText(error)}` }
  }
}

/** Never fails: a present `error` says that the path was not opened. */
export async function requestClientOpenPath(
  server: RpcServer,
  clientId: string,
  path: string,
): Promise<OpenPathResult> {
  try {
    // The `await` must stay inside the `try`, or a rejection would pass by the `catch`. An answer
    // of `undefined` becomes an empty object, which means success.
    return ((await server.invokeClient(clientId, CLIENT_OPEN_PATH, path)) as OpenPathResult | undefined) ?? {}
  } catch (error) {
    return { error: errorText(error) }
  }
}

export async function requestClientShowInFolder(
  server: RpcServer,
  clientId: string,
  path: string,
): Promise<void> {
  await server.invokeClient(clientId, CLIENT_SHOW_IN_FOLDER, path)
}

export async function requestClientConfirmDialog(
  server: RpcServer,
  clientId: string,
  spec: ConfirmDialogSpec,
): Promise<ConfirmDialogResult> {
  return (await server.invokeClient(clientId, CLIENT_CONFIRM_DIALOG, spec)) as ConfirmDialogResult
}

export async function requestClientOpenFileDialog(
  server: RpcServer,
  clientId: string,
  spec: FileDialogSpec,
): Promise<FileDialogResult> {
  return (await server.invokeClient(clientId, CLIENT_OPEN_FILE_DIALOG, spec)) as FileDialogResult
}
