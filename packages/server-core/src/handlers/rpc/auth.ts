/*
 * Serves the confirmations that a client shows before a logout or a deletion, the logout itself
 * and a check of the stored credentials. The questions only return the user's choice; nothing is
 * deleted by them, so the caller has to send the actual call afterwards. Logout asks nothing on
 * its own.
 */
import { getConfigPath } from '@lumet/shared/config/global-config'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { AUTH } from '@lumet/shared/protocol/contracts/auth'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { removeWithCopy } from '@lumet/shared/utils/good-copy'
import { requestClientConfirmDialog } from '../../transport/client-requests'
import { writeEncryptedConfig } from '../../warehouse/encrypted-config'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** Signing out, and the questions that the calling window asks before something is deleted. */
export function registerAuthHandlers(server: RpcServer, { platform }: HandlerDeps): void {
  const { logger } = platform
  const confirm = async (
    clientId: string,
    dialog: { title: string; message: string; detail: string; buttons: [cancel: string, go: string] },
  ): Promise<boolean> => {
    // Button 0 is Cancel in both dialogs, and it is the default as well as the answer to closing
    // the dialog, so a hasty key press deletes nothing.
    const spec = { type: 'warning', defaultId: 0, cancelId: 0, ...dialog } as const
    // The response is the index of the button: 1 is the second one, which goes ahead.
    return (await requestClientConfirmDialog(server, clientId, spec)).response === 1
  }

  registerHandlers(server, AUTH, {
    showLogoutConfirmation: ({ clientId }) =>
      confirm(clientId, {
        buttons: ['Cancel', 'Log Out'],
        title: 'Log Out',
        message: 'Are you sure you want to log out?',
        detail:
          'This removes the saved credentials and the app’s settings. Workspaces and their sessions stay on this computer.',
      }),
    showDeleteSessionConfirmation: ({ clientId }, name, language) => {
      // Each window of a shared server has a language of its own.
      const t = setupI18n().getFixedT(language)
      return confirm(clientId, {
        buttons: [t('common.cancel'), t('common.delete')],
        title: t('dialog.deleteSession.title'),
        message: t('dialog.deleteSessionConfirmation', { name }),
        detail: t('dialog.deleteSession.detail'),
      })
    },
    logout: async () => {
      try {
        // The steps run in this order, and the first failure ends them: if the clearing fails, the
        // config stays where it is.
        await getCredentialManager().clear()
        removeWithCopy(getConfigPath())
        // The warehouse's server has the passwords in a file of its own.
        await writeEncryptedConfig()
        logger.info('Logout complete - cleared all credentials and config')
      } catch (error) {
        logger.error('Logout error:', error)
        // Thrown on after logging, so the client doesn't take a partial logout for a finished one.
        throw error
      }
    },
    checkCredentialHealth: () => getCredentialManager().checkHealth(),
  })
}
