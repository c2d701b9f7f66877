/*
 * Registers six playground entries that show TurnCard with different trees of tool activities,
 * from a flat list to tasks within tasks. The card helper builds each entry with one empty
 * variant, so what is shown comes from mockData. Whether a turn is finished is not stated
 * separately but follows from whether an answer text was passed.
 */
import { TurnCard, type TurnCardProps } from '@lumet/ui/chat/TurnCard'
import {
  deepNestedActivities,
  flatActivities,
  multipleNestedTasks,
  nestedActivitiesCompleted,
  nestedActivitiesInProgress,
  orvanDadudActivities,
} from '../../demos/turns/nested-activities'
import { entry } from '../entry'

/** Without an answer the turn still goes on. */
const card = (
  id: string,
  name: string,
  description: string,
  activities: TurnCardProps['activities'],
  answer?: string,
) =>
  entry({
    id,
    name,
    description,
    category: 'Turn Cards',
    component: TurnCard,
    variants: [{ name: 'Default', props: {} }],
    // The three fields move together: with an answer, response holds the text, isStreaming is
    // false and isComplete true; without one, response is undefined and the other two swap. The
    // test is against undefined, so an empty string would still count as an answer.
    mockData: () => ({
      activities,
      response: answer === undefined ? undefined : { text: answer, isStreaming: false },
      isStreaming: answer === undefined,
      isComplete: answer !== undefined,
    }),
  })

/**
 * Only 'turn-card-nested-progress' passes no answer, which keeps its turn streaming to match
 * activities that still run.
 */
export const chatTurnComponents = [
  card(
    'turn-card-flat',
    'TurnCard (Flat Tools)',
    'TurnCard with flat tool hierarchy - no nesting, all tools at root level',
    flatActivities,
    'I found the pattern across the codebase and made the necessary edits.',
  ),
  card(
    'turn-card-nested-complete',
    'TurnCard (Nested - Complete)',
    'TurnCard showing Task subagent with completed child tools - vertical line tree view',
    nestedActivitiesCompleted,
    'The exploration is complete. I found 24 components with 156 exported functions. The codebase follows a modular pattern.',
  ),
  card(
    'turn-card-sub-agent-orvan',
    'TurnCard (Sub-Dadud - Orvan)',
    'TurnCard showing the Orvan CLI lowercase agent tool grouped as a sub-agent',
    orvanDadudActivities,
    'The sub-agent found the lowercase agent tool name and checked the renderer path.',
  ),
  card(
    'turn-card-nested-progress',
    'TurnCard (Nested - In Progress)',
    'TurnCard showing Task subagent with child tools still running',
    nestedActivitiesInProgress,
  ),
  card(
    'turn-card-multi-task',
    'TurnCard (Multiple Tasks)',
    'TurnCard showing multiple sequential Task subagents, each with their own child tools',
    multipleNestedTasks,
    'Analysis and fixes complete. I found 23 TODO/FIXME issues, removed deprecated code, and created a modern replacement component.',
  ),
  card(
    'turn-card-deep-nested',
    'TurnCard (Deep Nesting)',
    'TurnCard showing 2+ levels of nesting - Task containing another Task with tools',
    deepNestedActivities,
    'Authentication refactoring complete. I implemented OAuth with PKCE, created a callback handler, and all tests pass.',
  ),
]
