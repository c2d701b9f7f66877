/*
 * Registers the popover for edits and the compact chat that can run inside it. The first entry is
 * driven by three simple props, while the second mostly differs in the list of messages it is
 * given. Those lists come ready-made from the preview module, one for each stage of a
 * conversation, so the variants here only pick a list and say whether work is still going on.
 */
import {
  CompactChatPreview,
  completedMessages,
  conversationMessages,
  errorMessages,
  processingMessages,
  userMessageOnly,
} from '../../demos/chat/CompactChatPreview'
import { EditPopoverPreview } from '../../demos/edit-popover/EditPopoverPreview'
import { entry } from '../entry'
import { flag, text } from '../prop-controls'

/**
 * Serves as the default of the example control and as the text of the first variant, so the two
 * stay alike. The other variants bring examples that suit their own buttons.
 */
const EXAMPLE = 'Add a "Bug" label with red color'

/**
 * In the popover entry every variant sets all three props, so none of them depends on what the
 * controls held before. In the chat entry isProcessing is set only for the two unfinished stages,
 * a message just sent and a first intermediate answer. The finished conversations leave it out and
 * rely on the control, which is given no default of its own here. Three variants pass an empty
 * list and differ only in their placeholder, which shows how the same empty chat reads when it is
 * for a change, a source or a skill.
 */
export const editPopoverComponents = [
  entry({
    id: 'edit-popover',
    name: 'EditPopover',
    category: 'Edit Popover',
    description: 'The actual EditPopover component with trigger button',
    component: EditPopoverPreview,
    props: [
      flag('inlineExecution', 'Use inline execution mode (compact ChatDisplay)', true),
      text('example', 'Example text shown in placeholder', EXAMPLE, 'Enter example...'),
      text('triggerLabel', 'Label for the trigger button', 'Edit', 'Button label...'),
    ],
    variants: [
      {
        name: 'Inline Execution (Default)',
        description: 'Uses compact ChatDisplay for inline agent execution',
        props: { inlineExecution: true, example: EXAMPLE, triggerLabel: 'Edit with AI' },
      },
      {
        name: 'Legacy Mode',
        description: 'Opens new window instead of inline execution',
        props: { inlineExecution: false, example: 'Update the status colors', triggerLabel: 'Quick Edit' },
      },
      {
        name: 'Add Source',
        description: 'Styled for adding a new source',
        props: { inlineExecution: true, example: 'Connect to my GitHub repo', triggerLabel: 'Add Source' },
      },
      {
        name: 'Add Skill',
        description: 'Styled for adding a new skill',
        props: {
          inlineExecution: true,
          example: 'Review PRs following our code standards',
          triggerLabel: 'Add Skill',
        },
      },
    ],
  }),
  entry({
    id: 'compact-chat-display',
    name: 'Compact ChatDisplay',
    category: 'Edit Popover',
    description: 'Full chat experience in compact mode for inline editing in popovers',
    component: CompactChatPreview,
    props: [
      flag('isProcessing', 'Whether the agent is currently processing'),
      text(
        'placeholder',
        'Placeholder text for the input',
        "Describe what you'd like to change...",
        'Enter placeholder...',
      ),
    ],
    variants: [
      {
        name: 'Empty (Initial State)',
        description: 'No messages yet, ready for user input',
        props: {
          messages: [],
          placeholder: 'Describe what you\'d like to change, e.g., "Add a Blocked status"',
        },
      },
      {
        name: 'User Message Sent',
        description: 'User just sent a message, waiting for response',
        props: { messages: userMessageOnly, isProcessing: true },
      },
      {
        name: 'Processing (Thinking)',
        description: 'Dadud is thinking with intermediate message',
        props: { messages: processingMessages, isProcessing: true },
      },
      {
        name: 'Completed (Short)',
        description: 'Single turn completed successfully',
        props: { messages: completedMessages },
      },
      {
        name: 'Conversation (Multi-turn)',
        description: 'Back-and-forth conversation with follow-ups',
        props: { messages: conversationMessages },
      },
      {
        name: 'Error Response',
        description: 'Dadud encountered an issue and is asking for clarification',
        props: { messages: errorMessages },
      },
      {
        name: 'Add Source Context',
        description: 'Using "add source" placeholder style',
        props: { messages: [], placeholder: 'What would you like to connect?' },
      },
      {
        name: 'Add Skill Context',
        description: 'Using "add skill" placeholder style',
        props: { messages: [], placeholder: 'What should I learn to do?' },
      },
    ],
    // Messages have no control, so the list has to come from here while no variant is chosen. It
    // is the one that 'Completed (Short)' uses as well. An unset list would leave the chat without
    // the messages prop, which is not the same as the empty list that the first variant passes on
    // purpose.
    mockData: () => ({ messages: completedMessages }),
  }),
]
