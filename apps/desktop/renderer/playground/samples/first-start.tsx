/*
 * Runs the onboarding wizard against fixed answers put on window.desktopApi at load, before the
 * wizard is rendered.
 */
import type { OrvanProviderSummary } from '@lumet/shared/dadud/core/engine-settings-types'
import { OnboardingWizard } from '@/components/onboarding/OnboardingWizard'

/**
 * The one provider on offer.
 */
const gateway: OrvanProviderSummary = {
  id: 'tavrel-ai-gateway',
  label: 'Tavrel AI Gateway',
  uiGroup: 'tavrel',
  showAdvancedConfig: true,
}
Object.assign(window.desktopApi, {
  checkGitBash: () => Promise.resolve({ found: true, path: null, platform: 'linux' }),
  listOrvanProviders: () => Promise.resolve({ providers: [gateway] }),
  // The endpoint test fails each time, so the wizard's error state can be seen.
  testOrvanProviderEndpoint: () => Promise.resolve({ success: false, error: 'unreachable:404' }),
  deferSetup: () => Promise.resolve({ success: true }),
})

export default function FirstStart() {
  return <OnboardingWizard onComplete={() => {}} />
}
