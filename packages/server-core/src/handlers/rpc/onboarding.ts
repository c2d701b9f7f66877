import { setSetupDeferred } from '@lumet/shared/config/app-settings'
import { getActiveWorkspace } from '@lumet/shared/config/workspace-registry'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { getOrvanSetupNeeds } from './setup-needs'

const { onboarding: CHANNELS } = RPC_CHANNELS

export const HANDLED_CHANNELS = [CHANNELS.GET_AUTH_STATE, CHANNELS.DEFER_SETUP] as const

/** Whether a window shows the set-up or the main screen. */
export function registerOnboardingHandlers(server: RpcServer, { platform }: HandlerDeps): void {
  registerHandlers(server, HANDLED_CHANNELS, {
    [CHANNELS.GET_AUTH_STATE]: async () => {
      const active = getActiveWorkspace() ?? null
      return {
        authState: {
          billing: { type: null, hasCredentials: true, apiKey: null },
          workspace: { hasWorkspace: active !== null, active },
        },
        setupNeeds: await getOrvanSetupNeeds(platform),
      }
    },
    [CHANNELS.DEFER_SETUP]: () => {
      setSetupDeferred(true)
      platform.logger.info('[Onboarding] User deferred setup')
      return { success: true }
    },
  })
}
