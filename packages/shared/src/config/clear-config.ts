import { rmSync } from 'node:fs'
import { getCredentialManager } from '../credentials/credential-manager'
import { getConfigPath } from './global-config'
import { getDefaultWorkspacesDir } from './workspace-paths'

/** Forgets the configuration, every secret and all managed workspaces with their sessions. */
export async function clearAllConfig(): Promise<void> {
  rmSync(getConfigPath(), { force: true })
  await getCredentialManager().clear()
  rmSync(getDefaultWorkspacesDir(), { recursive: true, force: true })
}
