/*
 * Copies chosen resources from one workspace to another: it exports them as a bundle, imports that
 * into the target and turns the result into one toast. The import takes one of three ways,
 * depending on which of the two workspaces lives on a remote server. Items that fail on their own
 * are listed in the toast, while a thrown error ends the whole run.
 */
import { errorText } from '@lumet/core/error-text'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { i18n } from '@lumet/shared/i18n/setup'
import { RESOURCES } from '@lumet/shared/protocol/contracts/resources'
import type {
  ImportBucketResult,
  ResourceBundle,
  ResourceImportResult,
} from '@lumet/shared/resources/resource-types'
import { toast } from 'sonner'
import type { ResourcesToSend } from '@/atoms/window-state'
import { getWorkspaceDisplayName } from './workspace-name'

/** Copies them and says how it went. What the target has already stays as it is. False when it failed as a whole. */
export async function sendResources(
  { kind, ids, label }: ResourcesToSend,
  from: Workspace,
  to: Workspace,
): Promise<boolean> {
  // Values given by the caller come last and so replace the defaults: the count texts below put
  // their own what in place of the label.
  const say = (key: string, values: object = {}) =>
    i18n.t(`sendResources.${key}`, { what: label, target: getWorkspaceDisplayName(i18n.t, to), ...values })
  // Each later toast reuses this id, so the loading notice turns into the result instead of
  // staying beside it.
  const notice = toast.loading(say('sending'))
  try {
    const { bundle, warnings } = await window.desktopApi.exportResources(from.id, { [`${kind}s`]: ids })
    // The kind with an "s" added names the bucket both in the export request and in the import
    // result.
    const result = (await importInto(from, to, bundle))[`${kind}s`]
    const { imported, skipped } = result
    const problems = listProblems(result, warnings)
    const options = { id: notice, description: problems.join('\n') || undefined }
    // Only a run without skips, failures or warnings gets the plain message. With two imported and
    // one skipped, the text gives both counts; with one imported and one failed, it counts the one
    // and shows as a warning.
    if (imported.length > 0 && skipped.length === 0 && problems.length === 0) {
      toast.success(say('sent'), options)
    } else if (imported.length > 0) {
      const what = i18n.t(`sendResources.count.${kind}`, { count: imported.length })
      const text =
        skipped.length > 0 ? say('sentSome', { what, count: skipped.length }) : say('sent', { what })
      ;(result.failed.length > 0 ? toast.warning : toast.success)(text, options)
    } else if (skipped.length > 0 && result.failed.length === 0) {
      toast.info(say('exists'), options)
    } else {
      toast.warning(say('nothingSent'), options)
    }
    // True even when nothing was imported: the exchange itself went through, and the toast has
    // told the rest.
    return true
  } catch (error) {
    const { code } = error as { code?: unknown }
    // Either sign means that the other side doesn't know the call, which is told as a server too
    // old for it.
    const isOld = code === 'CHANNEL_NOT_FOUND' || errorText(error).includes('No handler for')
    toast.error(say('failed', { kind: i18n.t(`sendResources.kind.${kind}`, { count: ids.length }) }), {
      id: notice,
      description: isOld ? say('oldServer') : errorText(error) || 'Unknown error',
    })
    return false
  }
}

async function importInto(
  from: Workspace,
  { id, remoteServer }: Workspace,
  bundle: ResourceBundle,
): Promise<ResourceImportResult> {
  const api = window.desktopApi
  // A remote target is called directly at its own address, with the id it has there rather than
  // its local one.
  if (remoteServer) {
    const { url, token, remoteWorkspaceId } = remoteServer
    const { channel } = RESOURCES.importResources
    const answer = api.invokeOnServer(url, token, channel, remoteWorkspaceId, bundle, 'skip')
    return answer as Promise<ResourceImportResult>
  }
  // What the page asks of a server goes to that of its own workspace.
  return from.remoteServer ? api.importResourcesHere(id, bundle) : api.importResources(id, bundle, 'skip')
}

/** What did not arrive, or not whole, and why. */
function listProblems({ failed, warnings }: ImportBucketResult, leftOut: string[]): string[] {
  // Failures of single items come first, then the warnings from the export, then those from the
  // import.
  return [...failed.map(({ id, error }) => `${id}: ${error}`), ...leftOut, ...warnings]
}
