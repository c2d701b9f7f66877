/*
 * Sets up two entries that play through turns: one simulates a response arriving as a stream, the
 * other compares the informative and detailed display modes over scripted workflows. Steps and
 * responses come from the sample modules, and each variant pairs them with a user message, a speed
 * or a mode. Mock data covers the props that have no control, such as the steps. The timing and
 * the switch between modes are left to the two demo components.
 */
import { PaddedWrapper } from '../../demos/PaddedWrapper'
import {
  customerSupportActivities,
  customerSupportResponse,
} from '../../demos/turns/scripted/customer-support'
import { deploymentActivities, deploymentResponse } from '../../demos/turns/scripted/deployment'
import {
  incidentResponseActivities,
  incidentResponseResponse,
} from '../../demos/turns/scripted/incident-response'
import { createSimpleMix, shortResponse } from '../../demos/turns/scripted/simple-mix'
import { StreamingSimulationTurnCard } from '../../demos/turns/StreamingSimulationTurnCard'
import { TurnCardModesDemo } from '../../demos/turns/TurnCardModesDemo'
import { read1, read2, remark1, remark2, search } from '../../demos/turns/turn-samples'
import { entry } from '../entry'
import { choice, text } from '../prop-controls'

/**
 * Produces the props for the mixed workflow, differing only in the starting mode. The factory is
 * called anew for each variant, so the two do not depend on handing round a single list. The
 * parameter type admits the same two values as the initialMode control.
 */
const simpleMix = (initialMode: 'detailed' | 'informative') => ({
  userMessage: 'Check the repo status, run tests, and notify the team on Slack.',
  activities: createSimpleMix(),
  response: shortResponse,
  initialMode,
})

/**
 * Variants set the steps that precede the stream, and an empty list means that the response starts
 * at once. None of them passes a response. 'After Tools (Normal)' omits the speed because 'normal'
 * is already the control's default.
 */
export const turnPlaybackComponents = [
  entry({
    id: 'turn-card-streaming-sim',
    name: 'TurnCard (Streaming Sim)',
    category: 'Turn Cards',
    description: 'Live simulation of document-style streaming preview with batched fade-in updates',
    component: StreamingSimulationTurnCard,
    layout: 'top',
    wrapper: PaddedWrapper,
    props: [
      choice('simulationSpeed', 'How fast to simulate streaming', 'normal', {
        Slow: 'slow',
        Normal: 'normal',
        Fast: 'fast',
      }),
      text(
        'intent',
        'Intent text shown in header',
        'Analyzing the authentication system',
        'e.g., Analyzing auth system...',
      ),
    ],
    variants: [
      {
        name: 'Response Only (Slow)',
        description: 'Document preview with gradient and toggle - slow to observe cross-fade',
        props: { activities: [], simulationSpeed: 'slow' },
      },
      {
        name: 'After Tools (Normal)',
        description: 'Shows last few lines in large card with batched updates',
        props: { activities: [search, read1, read2], intent: 'Analyzing authentication handlers' },
      },
      {
        name: 'Long Content (Slow)',
        description: 'Best for observing gradient at top and cross-fade effect',
        props: { activities: [search, read1], simulationSpeed: 'slow' },
      },
      {
        name: 'After Mixed (Fast)',
        description: 'Fast streaming after tools + commentary',
        props: {
          activities: [remark1, search, remark2, read1],
          simulationSpeed: 'fast',
          intent: 'Searching for patterns',
        },
      },
    ],
    // Gives the simulation two steps to begin from when no variant supplies its own.
    mockData: () => ({ activities: [search, read1] }),
  }),
]

/**
 * The three scripted workflows leave initialMode unset, while the two simple ones fix it, so that
 * the same steps can be seen starting in either mode.
 */
export const turnCardModesComponents = [
  entry({
    id: 'turn-card-modes-all',
    name: 'All Tool Types',
    category: 'TurnCard Modes',
    description: 'Compare Informative vs Detailed mode with various tool types and workflows',
    component: TurnCardModesDemo,
    layout: 'top',
    wrapper: PaddedWrapper,
    props: [
      choice('initialMode', 'Starting display mode', 'detailed', {
        Informative: 'informative',
        Detailed: 'detailed',
      }),
    ],
    variants: [
      {
        name: '🚨 Incident Response',
        description: 'Production incident: Sentry → Slack → GitHub → Fix → Deploy (12 steps)',
        props: {
          userMessage: "There's a spike in errors on the dashboard. Can you investigate and fix the issue?",
          activities: incidentResponseActivities,
          response: incidentResponseResponse,
        },
      },
      {
        name: '🚀 Full-Stack Deployment',
        description: 'Feature development through CI/CD to production (16 steps)',
        props: {
          userMessage: 'Deploy the new user authentication feature to production with full CI/CD pipeline.',
          activities: deploymentActivities,
          response: deploymentResponse,
        },
      },
      {
        name: '💬 Customer Support',
        description: 'Cross-platform support: Gmail → Stripe → ClickUp → Slack (10 steps)',
        props: {
          userMessage: 'I got an email from a customer about a billing issue. Can you help resolve it?',
          activities: customerSupportActivities,
          response: customerSupportResponse,
        },
      },
      {
        name: 'Simple: Native + MCP Mix',
        description: 'Quick demo with native tools and MCP sources',
        props: simpleMix('detailed'),
      },
      {
        name: 'Informative Mode Preview',
        description: 'Same mix starting in Informative mode',
        props: simpleMix('informative'),
      },
    ],
    // Builds a shorter turn than the variants have, with three steps picked from the mixed
    // workflow.
    mockData: () => {
      // Picks steps by position, taking indexes 0, 2 and 4 and skipping 1 and 3. The names here
      // are only labels: inserting or reordering steps in the factory would select different ones
      // without a type error. At least five steps are needed, since the assertions below merely
      // silence the compiler; with four, the last entry would be undefined.
      const [read, , git, , slack] = createSimpleMix()
      return {
        userMessage: 'Read the Button component, check git status, and post to Slack.',
        activities: [read!, git!, slack!],
        response: shortResponse,
      }
    },
  }),
]
