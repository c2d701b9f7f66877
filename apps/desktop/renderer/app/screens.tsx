/*
 * Maps each state of the window before "ready" to the component that fills it. The record's type
 * demands an entry for every such state, so a new AppState without a screen does not compile.
 * Apart from the splash screen, the components hand the root on to the start-up operations.
 */
import type { ComponentType } from 'react'
import { useSetAtom } from 'jotai'
import type { AppState } from '@/atoms/window-state'
import { OnboardingWizard } from '@/components/onboarding/OnboardingWizard'
import { ReauthScreen } from '@/components/onboarding/ReauthScreen'
import { WorkspacePicker } from '@/components/workspace/WorkspacePicker'
import { isResetDialogOpenAtom, ResetDialog } from './ResetDialog'
import { SplashScreen } from './SplashScreen'
import type { Root } from '@/operations/root'
import { checkStart, leaveOnboarding, pickWorkspace } from '@/operations/start-up'

/** What fills the window before it is ready. */
export const SCREENS: Record<Exclude<AppState, 'ready'>, ComponentType<{ root: Root }>> = {
  loading: Loading,
  onboarding: Onboarding,
  reauth: Reauth,
  'workspace-picker': Picker,
}

function Loading() {
  return <SplashScreen isExiting={false} />
}

function Onboarding({ root }: { root: Root }) {
  // The result is dropped here, while checkStart and pickWorkspace hand theirs back to the screen
  // that called.
  return <OnboardingWizard onComplete={() => void leaveOnboarding(root)} />
}

function Reauth({ root }: { root: Root }) {
  // ResetDialog gets no open prop; the button sets the atom exported beside it.
  const setResetDialogOpen = useSetAtom(isResetDialogOpenAtom)
  return (
    <>
      <ReauthScreen onLogin={() => checkStart(root)} onReset={() => setResetDialogOpen(true)} />
      <ResetDialog root={root} />
    </>
  )
}

function Picker({ root }: { root: Root }) {
  return <WorkspacePicker onSelect={(workspaceId) => pickWorkspace(root, workspaceId)} />
}
