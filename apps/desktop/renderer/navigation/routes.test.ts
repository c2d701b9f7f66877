/*
 * Sends route texts through the parsers and builders and back, and checks which texts are refused,
 * how action parameters arrive and how the right sidebar is read apart from the route.
 */
import { expect, test } from 'vitest'
import { buildCompoundRoute, isCompoundRoute, parseCompoundRoute } from './compound-route'
import {
  buildRightSidebarParam,
  buildRouteFromNavigationState,
  parseRouteToNavigationState,
} from './navigation-state'
import { parseRoute } from './parse-route'
import { routes } from './routes'

// A row with one entry must come back unchanged; a second entry is the normal form. An item type
// without its id falls back to the list, and surplus segments are dropped.
test.each([
  ['allSessions//session//s1/', 'allSessions/session/s1'],
  ['allSessions/session/a/b', 'allSessions/session/a'],
  ['allSessions/session', 'allSessions'],
  ['state/todo/session/s1'],
  ['label/a%2fb/session/s1', 'label/a%2Fb/session/s1'],
  ['sources/source/github'],
  ['sources/api/source/github'],
  ['sources/api/source', 'sources/api'],
  ['automations/scheduled/automation/a1'],
  ['skillMarketplace/skill/pptx'],
  ['settings', 'settings/general'],
  ['settings/shortcuts/x', 'settings/shortcuts'],
  ['dataSources/x', 'dataSources'],
])('%s names a place of the window', (route, canonical = route) => {
  // Both round trips must agree on the normal form.
  expect(buildCompoundRoute(parseCompoundRoute(route)!)).toBe(canonical)
  expect(buildRouteFromNavigationState(parseRouteToNavigationState(route)!)).toBe(canonical)
})

test.each([
  '',
  '/',
  'state/',
  'label/100%',
  'settings/bogus',
  'sources/source',
  'sources/foo',
  'skills/skill',
])('"%s" names no place', (route) => {
  expect(parseCompoundRoute(route)).toBeNull()
  // Also shows that the fallback to actions does not pick these up.
  expect(parseRoute(route)).toBeNull()
})

test('a route must begin as one', () => {
  expect(['/allSessions', 'allSessions?a=b', 'Settings'].filter(isCompoundRoute)).toEqual([])
  expect(parseRoute('/allSessions')).toBeNull()
})

test('what an action is about arrives as it was written', () => {
  // Holds the signs that split a route or a query, and "+", which a query would read as a space.
  const text = '100% a+b & "c"/d?'
  expect(parseRoute(routes.action.renameSession('s1', text))).toEqual({
    type: 'action',
    name: 'rename-session',
    id: 's1',
    params: { name: text },
  })
  const badges = [{ type: 'context' as const, label: text, rawText: text, start: 0, end: text.length }]
  const route = routes.action.newSession({ input: text, send: true, workdir: 'none', badges })
  // Parameters arrive as text: send is "true", and the badges are JSON that has to be parsed
  // before comparing.
  const { badges: sent, ...params } = parseRoute(route)!.params
  expect(params).toEqual({ input: text, send: 'true', workdir: 'none' })
  expect(JSON.parse(sent!)).toEqual(badges)
  // The part after the second "?" is dropped, and of the repeated keys the last one wins, which
  // leaves "2".
  expect(parseRoute('action/x?a=1&a=2?a=3')).toMatchObject({ name: 'x', params: { a: '2' } })
})

test('the right sidebar stands beside the route', () => {
  const state = parseRouteToNavigationState('allSessions', 'files/src/a.ts')
  expect(state).toMatchObject({ rightSidebar: { type: 'files', path: 'src/a.ts' } })
  expect(buildRightSidebarParam(state?.rightSidebar)).toBe('files/src/a.ts')
  expect(parseRouteToNavigationState('allSessions', 'bogus')).not.toHaveProperty('rightSidebar')
})
