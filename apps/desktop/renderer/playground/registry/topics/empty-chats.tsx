/*
 * Shows what stands in a chat before anything is said: the example hints and the banner about
 * sources. Hints become variants straight from the list of template keys, and the banner's action
 * is only logged.
 */
import { EmptyStateHint } from '@/playground/parts/chat/EmptyStateHint'
import { HINT_TEMPLATE_KEYS } from '@/playground/parts/chat/hint-templates'
import { SetupAuthBanner } from '@/playground/parts/sources/SetupAuthBanner'
import { log } from '../../mock-log'
import { entry } from '../entry'

/**
 * Each variant is named by its key without the leading 'hints.', so 'hints.example' would read
 * 'example'. The slice removes six characters without looking at them, so keys must keep that
 * prefix.
 */
export const emptyChatComponents = [
  entry({
    id: 'empty-state-hint',
    name: 'EmptyStateHint',
    category: 'Chat',
    description: 'An example of what one can ask for',
    component: EmptyStateHint,
    variants: HINT_TEMPLATE_KEYS.map((key, hintIndex) => ({
      name: key.slice('hints.'.length),
      props: { hintIndex },
    })),
  }),
  entry({
    id: 'setup-auth-banner',
    name: 'SetupAuthBanner',
    category: 'Chat',
    description: 'Says that sources must be connected first',
    component: SetupAuthBanner,
    props: [{ name: 'reason', control: { type: 'string' }, defaultValue: '' }],
    variants: [
      { name: 'Credentials', props: { state: 'api_auth' } },
      { name: 'Failed', props: { state: 'error' } },
      { name: 'Above a list', props: { variant: 'banner' } },
    ],
    // State and variant have no control here, so each variant changes one of them and takes the
    // other from this object.
    mockData: () => ({
      state: 'mcp_auth' as const,
      variant: 'inputAreaCover' as const,
      onAction: () => log('onAction'),
    }),
  }),
]
