import { TurnCard, type TurnCardProps } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { PaddedWrapper } from '../../demos/PaddedWrapper'
import * as sample from '../../demos/turns/turn-samples'
import { entry } from '../entry'
import { flag, text } from '../prop-controls'

/**
 * The same step objects appear in many variants and in the mock data, so they have to be treated
 * as read-only: a change made to one would show up everywhere it is used.
 */
const { search, read1, read2, shell, remark1, remark2, remark3 } = sample

/** Nothing of the entry's own is left: no steps, and no answer. */
const turn = (
  name: string,
  description: string,
  activities: ActivityItem[],
  props: Partial<TurnCardProps> = {},
) => ({ name, description, props: { activities, response: undefined, isComplete: false, ...props } })
/**
 * Layers a completed turn over the open one. Three levels apply in order: the base has no response
 * and isComplete false, this sets the short response and true, and the caller's props come last.
 * 'Complete (Diff)' thus ends with the diff response while staying complete.
 */
const finished = (
  name: string,
  description: string,
  activities: ActivityItem[],
  props: Partial<TurnCardProps> = {},
) => turn(name, description, activities, { response: sample.shortResponse, isComplete: true, ...props })

const { shortResponse: short, longResponse: long } = sample
/**
 * These two constants exist for the shorthand { isStreaming, defaultExpanded } in the variants.
 * Leaving a name out does not set false; it leaves the prop out of that variant.
 */
const isStreaming = true
const defaultExpanded = true
/**
 * Clones a finished read step under a new id, since steps in one turn need to be distinguishable.
 * toolInput is replaced as a whole, not merged, so only file_path remains in it. 'Many Tools (5+)'
 * uses two clones beside four samples, making six steps.
 */
const copyOfRead = (id: string, file_path: string) => ({ ...read1, id, toolInput: { file_path } })

export const turnCardComponents = [
  entry({
    id: 'turn-card',
    name: 'TurnCard',
    category: 'Turn Cards',
    description: 'Email-like batched display for one assistant turn with activities and response',
    component: TurnCard,
    layout: 'top',
    wrapper: PaddedWrapper,
    props: [
      flag('isStreaming', 'Whether content is still being received'),
      flag('isComplete', 'Whether this turn is fully complete', true),
      flag('defaultExpanded', 'Start with activities expanded'),
      text('intent', 'Primary intent/goal for preview text', '', 'e.g., Searching for auth handlers...'),
    ],
    variants: [
      turn('Initial (Starting)', 'No activities yet, just starting', [], { isStreaming }),
      turn('Single Tool Running', 'One tool currently executing', [sample.runningSearch], {
        isStreaming,
        intent: 'Finding error handling patterns',
      }),
      turn(
        'Multiple Tools Running',
        'Several tools executing in parallel',
        [search, sample.runningRead, sample.pendingWrite],
        { isStreaming },
      ),
      turn('Tools Completed (Collapsed)', 'Multiple tools finished, collapsed by default', [
        search,
        read1,
        read2,
      ]),
      turn('Streaming Response', 'Tools done, response is streaming', [search, read1], {
        isStreaming,
        response: sample.streamingResponse,
      }),
      turn('Waiting for Response', 'Tools done, waiting for response to start', [search, read1], {
        isStreaming,
        response: sample.emptyStreamingResponse,
      }),
      finished('Complete (Short)', 'Finished turn with brief response', [search, read1, read2]),
      finished('Complete (Long)', 'Finished turn with detailed response', [search, read1, read2, shell], {
        response: long,
        intent: 'Analyzing authentication system',
      }),
      finished('Complete (Diff)', 'Finished turn that shows a change', [read1], {
        response: sample.diffResponse,
      }),
      turn('Error State', 'A tool failed during execution', [search, read1, sample.failedShell], {
        defaultExpanded,
      }),
      finished('Response Only', 'Direct response without tool usage', []),
      finished('Many Tools (5+)', 'Large number of completed tools', [
        search,
        read1,
        read2,
        shell,
        copyOfRead('tool-5', '/src/config.ts'),
        copyOfRead('tool-6', '/src/utils.ts'),
      ]),
      finished(
        'Extreme: 75 Steps',
        'Stress test with 75 activities - tests scrolling, animation limits, and performance',
        sample.manyActivities75,
        { response: long, defaultExpanded, intent: 'Comprehensive codebase analysis' },
      ),
      finished('Expanded (Default)', 'Activities shown expanded initially', [search, read1, read2], {
        defaultExpanded,
      }),
      finished(
        'Mixed: Tools + Commentary',
        'Tools interleaved with LLM intermediate messages',
        [remark1, search, remark2, read1, remark3, read2],
        { defaultExpanded },
      ),
      turn(
        'Mixed: In Progress',
        'Tool running after intermediate message',
        [remark1, search, remark2, read1, sample.remarkBeforeTests, sample.runningRead],
        { isStreaming },
      ),
      finished(
        'Mixed: Long Chain',
        'Extended conversation with multiple tool/message pairs',
        [remark1, search, remark2, read1, remark3, read2, sample.remarkBeforeTests, shell],
        { response: long, defaultExpanded },
      ),
      turn('Mixed: Thinking Start', 'LLM thinking before first tool call', [remark1], { isStreaming }),
      turn(
        'Mixed: Currently Thinking',
        'LLM is streaming an intermediate message',
        [remark1, search, remark2, read1, sample.streamingRemark],
        { isStreaming, defaultExpanded },
      ),
      turn('Todo: Just Started', 'TodoWrite with all items pending - just created the plan', [search], {
        defaultExpanded,
        todos: sample.todosAllPending,
      }),
      turn('Todo: In Progress', 'TodoWrite with one item in progress', [search, read1], {
        isStreaming,
        defaultExpanded,
        todos: sample.todosInProgress,
      }),
      finished(
        'Todo: Mixed Progress',
        'TodoWrite with mixed completed/in_progress/pending items',
        [search, read1, shell],
        { defaultExpanded, todos: sample.todosMixed },
      ),
      turn('Todo: Almost Done', 'TodoWrite with most items completed, one in progress', [search, read1], {
        isStreaming,
        defaultExpanded,
        todos: sample.todosAlmostDone,
      }),
      finished(
        'Todo: All Completed',
        'TodoWrite with all items done - task complete',
        [search, read1, shell],
        { response: long, defaultExpanded, todos: sample.todosAllCompleted },
      ),
      finished('Todo: Long List (12 items)', 'TodoWrite stress test with many items', [search, read1], {
        defaultExpanded,
        todos: sample.todosLong,
      }),
      turn('Todo: Standalone', 'TodoWrite without activities or response - planning phase only', [], {
        defaultExpanded,
        todos: sample.todosMixed,
      }),
      finished('Plan', 'To be accepted, with all that can be done with an answer', [], {
        response: { ...short, isPlan: true, text: '1. Read the schema\n2. Write the query', messageId: 'm' },
        isLastResponse: true,
        // The plan's handlers only log, so pressing a button leaves the card as it is; the console
        // shows which one fired.
        onAcceptPlan: () => console.log('[Playground] Plan accepted'),
        onAcceptPlanWithCompact: () => console.log('[Playground] Plan accepted, and compacted'),
        onBranch: (id) => console.log('[Playground] Branch from:', id),
        onPopOut: () => console.log('[Playground] Pop out'),
      }),
      finished('Compact', 'In a narrow window', [search, read1], { compactMode: true }),
    ],
    // Used beneath the variants: the helpers always set activities and response, even to
    // undefined, and so replace the ones here. They never set the two open handlers, which
    // therefore stay in force for all variants.
    mockData: () => ({
      activities: [search, read1, read2],
      response: short,
      // Logs the path instead of opening anything, because the sample paths need not exist on
      // disk.
      onOpenFile: (path) => console.log('[Playground] Open file:', path),
      onOpenUrl: (url) => console.log('[Playground] Open URL:', url),
    }),
  }),
]
