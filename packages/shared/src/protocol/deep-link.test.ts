/*
 * Runs parseDeepLink over a table of links, each with the target expected from it, or null where
 * it leads nowhere.
 */
import { expect, test } from 'vitest'
import { DEEP_LINK_SCHEME } from '../utils/external-url'
import { parseDeepLink } from './deep-link'

// The segment right after `label` keeps its escapes (`a%2Fb`), while later ones are decoded
// (`%E9%94%80` to 销). `window=no` sets no mode and stays out of the action's parameters. `100%`
// gives null because decoding it throws.
test.each<[string, object | null]>([
  ['knowledgeBase?window=focused', { view: 'knowledgeBase', windowMode: 'focused' }],
  [
    'workspace/w/allSessions/session/270101-销售',
    { workspaceId: 'w', view: 'allSessions/session/270101-销售' },
  ],
  ['label/a%2Fb/session/%E9%94%80', { view: 'label/a%2Fb/session/销' }],
  ['action/flag-session/销售?window=no', { action: 'flag-session', actionParams: { id: '销售' } }],
  ['allSessions/session/100%', null],
  ['elsewhere', null],
])('%s leads to %j', (link, target) => {
  expect(parseDeepLink(`${DEEP_LINK_SCHEME}://${link}`)).toEqual(target)
})
