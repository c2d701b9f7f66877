import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import type { DesktopApi } from '../../transport/desktop-api'

/** Says in a notice, headed by the text of that key, what could not be done. Never fails. */
export async function orSayWhyNot(
  attempt: Promise<unknown>,
  titleKey: string,
  { hint = '', ...values }: { hint?: string; fileManager?: string } = {},
): Promise<void> {
  try {
    await attempt
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'Unknown error'
    toast.error(i18n.t(titleKey, values), { description: `${reason}${hint}` })
  }
}

/** For files and links that leave the app. */
export function createOutsideOpeners(api: DesktopApi) {
  return {
    openFile: (path: string) => orSayWhyNot(api.openFile(path), 'toast.failedToOpenFile'),
    openUrl: (url: string) =>
      orSayWhyNot(api.openUrl(url), 'toast.failedToOpenLink', {
        hint: '. If this is a local path, use Open File instead.',
      }),
    showInFolder: (path: string, fileManager: string) =>
      orSayWhyNot(api.showInFolder(path), 'toast.failedToReveal', { fileManager }),
  }
}

export const reconnectTransport = (api: DesktopApi): Promise<void> =>
  orSayWhyNot(api.reconnectTransport(), 'toast.reconnectFailed')
