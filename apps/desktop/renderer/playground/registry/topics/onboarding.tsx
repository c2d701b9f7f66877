/*
 * Shows the onboarding screens and the two provider connection forms one by one, without a real
 * setup behind them. The controls and variants supply what a component displays, and `mockData`
 * supplies the callbacks it needs. Those callbacks mostly come from `say` and end in the
 * playground's log, so a click leaves a trace but changes nothing. Only the wizard has a wrapper,
 * which gives it a bounded frame and restarts it.
 */
import { APISetupStep } from '@/playground/parts/onboarding/APISetupStep'
import { GitBashWarning } from '@/components/onboarding/GitBashWarning'
import { OnboardingWizard } from '@/components/onboarding/OnboardingWizard'
import type { OnboardingStep } from '@/components/onboarding/use-onboarding'
import { WelcomeStep } from '@/components/onboarding/WelcomeStep'
import { ApiKeyInput } from '@/playground/parts/provider-connect/ApiKeyInput'
import { OAuthConnect } from '@/playground/parts/provider-connect/OAuthConnect'
import { log } from '../../mock-log'
import { entry } from '../entry'

/**
 * Returns a handler that logs its name and drops whatever arguments the component passes.
 * Callbacks whose value is worth seeing, such as a chosen path, are written out instead.
 */
const say = (name: string) => () => log(name)

/**
 * The type rejects a name that is no step, but it doesn't demand that the list is complete: a step
 * left out here is just not offered by the control.
 */
const STEPS: OnboardingStep[] = ['welcome', 'git-bash', 'provider-select']

/**
 * The `key` makes React drop the wizard and mount a new one when the control changes, so the demo
 * begins at the chosen step with fresh state. Without it the same instance would stay and merely
 * receive another `initialStep`.
 */
function WizardDemo({ initialStep }: { initialStep: OnboardingStep }) {
  return (
    // The screen's fixed parts stay inside.
    <div className="h-150 w-full overflow-auto contain-layout">
      <OnboardingWizard
        key={initialStep}
        initialStep={initialStep}
        onComplete={say('onComplete')}
        onDismiss={say('onDismiss')}
      />
    </div>
  )
}

export const onboardingComponents = [
  entry({
    id: 'onboarding-wizard',
    name: 'OnboardingWizard',
    category: 'Onboarding',
    description: 'The first start, from any of its first steps',
    component: WizardDemo,
    props: [
      {
        name: 'initialStep',
        control: { type: 'select', options: STEPS.map((value) => ({ label: value, value })) },
        defaultValue: 'welcome',
      },
    ],
    variants: [{ name: 'Git Bash', props: { initialStep: 'git-bash' } }],
  }),
  entry({
    id: 'welcome-step',
    name: 'WelcomeStep',
    category: 'Onboarding',
    description: 'Greets a newcomer, or somebody who knows an earlier version',
    component: WelcomeStep,
    props: [
      { name: 'isExistingUser', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isLoading', control: { type: 'boolean' }, defaultValue: false },
    ],
    mockData: () => ({ onContinue: say('onContinue') }),
  }),
  entry({
    id: 'git-bash-warning',
    name: 'GitBashWarning',
    category: 'Onboarding',
    description: 'Leads to the shell that the agent needs on Windows',
    component: GitBashWarning,
    props: [
      { name: 'isRechecking', control: { type: 'boolean' }, defaultValue: false },
      { name: 'errorMessage', control: { type: 'string' }, defaultValue: '' },
    ],
    mockData: () => ({
      // Answers at once with a fixed path instead of opening a file dialog. The backslashes are
      // doubled only for the string literal.
      onBrowse: async () => 'C:\\Program Files\\Git\\bin\\bash.exe',
      onUsePath: (path: string) => log('onUsePath', path),
      onRecheck: say('onRecheck'),
      onBack: say('onBack'),
      onClearError: say('onClearError'),
    }),
  }),
  entry({
    id: 'api-setup-step',
    name: 'APISetupStep',
    category: 'Onboarding',
    description: 'Chooses how models are reached',
    component: APISetupStep,
    props: [{ name: 'isSelected', control: { type: 'boolean' }, defaultValue: true }],
    mockData: () => ({ onSelect: say('onSelect'), onContinue: say('onContinue'), onBack: say('onBack') }),
  }),
  entry({
    id: 'api-key-input',
    name: 'ApiKeyInput',
    category: 'Dadud Setup',
    description: 'Says that the engine keeps the credentials itself',
    component: ApiKeyInput,
    variants: [{ name: 'Failed', props: { status: 'error', errorMessage: 'The engine did not answer' } }],
    // Without `as const` the status would widen to `string` and lose its literal type. The failed
    // variant brings a status of its own.
    mockData: () => ({ status: 'idle' as const, onSubmit: say('onSubmit') }),
  }),
  entry({
    id: 'oauth-connect',
    name: 'OAuthConnect',
    category: 'Dadud Setup',
    description: 'Takes the code of a sign-in page',
    component: OAuthConnect,
    props: [{ name: 'isWaitingForCode', control: { type: 'boolean' }, defaultValue: true }],
    variants: [{ name: 'Refused', props: { status: 'error', errorMessage: 'The code has expired' } }],
    mockData: () => ({
      status: 'idle' as const,
      onSubmitAuthCode: (code: string) => log('onSubmitAuthCode', code),
    }),
  }),
]
