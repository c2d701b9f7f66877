import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { isSetupDeferred } from '@lumet/shared/config/app-settings'
import { ensureDefaultConversationWorkspace } from '@lumet/shared/config/workspaces/default-workspace'
import { getConfigPath } from '@lumet/shared/config/global-config'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import type { OrvanProviderCatalog } from '@lumet/shared/dadud/core/engine-settings-types'
import type { SetupNeeds } from '@lumet/shared/protocol/app-requests'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { safeJsonParse } from '@lumet/shared/utils/json-files'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { tellStorageProblem } from '@lumet/shared/utils/storage-problems'
import { join } from 'node:path'
import type { PlatformServices } from '../../runtime/platform-services'

export type SetupSignal = 'complete' | 'required' | 'maybe-required'

const completeSetupNeeds = (): SetupNeeds => setupNeeds(false)
const requiredSetupNeeds = (): SetupNeeds => setupNeeds(true)

function setupNeeds(isRequired: boolean): SetupNeeds {
  return { needsBillingConfig: isRequired, needsCredentials: isRequired, isFullyConfigured: !isRequired }
}

/** A reset removes the configuration. The set-up that follows needs a new one, and a workspace to talk in. */
export function ensureConfiguration(): void {
  if (isAbsent(getConfigPath())) ensureDefaultConversationWorkspace()
}

/** Tells of engine settings that are there but can't be read, as after a misplaced comma. The engine goes on without them. */
function hasUnreadableSettings(): boolean {
  const path = join(getOrvanConfigDir(), 'settings.json')
  try {
    const text = readTextIfPresent(path)
    if (text !== undefined) safeJsonParse(text)
    return false
  } catch {
    // Not the parser's words: they quote the file, which holds keys.
    tellStorageProblem({ kind: 'unreadable', path })
    return true
  }
}

/** The engine knows whether it has a model to call; when it can't say so, set-up is shown. */
export async function getOrvanSetupNeeds({ logger, ...host }: PlatformServices): Promise<SetupNeeds> {
  // Whose settings wait to be mended is no newcomer.
  if (hasUnreadableSettings() || isSetupDeferred()) return completeSetupNeeds()
  try {
    const { appRootPath, resourcesPath, isPackaged } = host
    const engine = orvanSettingsViaAcp({ hostRuntime: { appRootPath, resourcesPath, isPackaged } })
    const signal = preflightSetupSignal(await engine.getWorkspacePreflight())
    const isComplete =
      signal === 'maybe-required'
        ? hasExistingProviderConfig(await engine.listProviders())
        : signal === 'complete'
    return isComplete ? completeSetupNeeds() : requiredSetupNeeds()
  } catch (error) {
    logger.warn(`Orvan setup preflight failed; returning required so onboarding shows: ${errorText(error)}`)
    return requiredSetupNeeds()
  }
}

export function preflightSetupSignal(preflight: Record<string, unknown>): SetupSignal {
  const auth = findPreflightCell(preflight, 'auth')
  if (auth.detail.source === 'none') return 'required'
  if (auth.status === 'warning' && auth.detail.hasToken === false) return 'maybe-required'
  const providers = findPreflightCell(preflight, 'providers')
  return providers.status === 'error' && providers.detail.count === 0 ? 'required' : 'complete'
}

function findPreflightCell({ cells }: Record<string, unknown>, kind: string) {
  const cell = (Array.isArray(cells) ? cells : []).filter(isRecord).find((entry) => entry.kind === kind)
  return { status: cell?.status, detail: isRecord(cell?.detail) ? cell.detail : {} }
}

function hasExistingProviderConfig({ providers }: OrvanProviderCatalog): boolean {
  return providers.some(
    ({ existingConfig }) => !!existingConfig?.apiKey || !!existingConfig?.modelIds?.length,
  )
}
