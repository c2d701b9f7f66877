import { hasWindows } from '../i18n/user-language'
import { getServerConfig } from './app-settings'

/**
 * Whether several people may work here, as on a server without windows or in an app that lets others in: what one of them
 * stored about themselves is not true of all.
 */
export const isSharedServer = (): boolean => !hasWindows() || getServerConfig().enabled
