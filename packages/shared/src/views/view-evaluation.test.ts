/*
 * Takes views from their expressions to the ids a session gets, with the default views behind a
 * few odd ones, so that a broken expression is seen to leave the others working.
 */
import { expect, test, vi } from 'vitest'
import { buildViewContext, compileAllViews, evaluateViews } from './view-evaluation'
import { getDefaultViews } from './views-file'

const own = (expression: string) => ({ id: expression, name: expression, expression })

test('a session belongs to the views whose expressions hold', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const views = compileAllViews([
    own('hasUnread =='),
    own('noSuchField'),
    // A text is no yes, and neither is the error of a wrong comparison.
    own('name'),
    own('name > 3'),
    own('"priority" in labels and messageCount > 2'),
    ...getDefaultViews(),
  ])
  // Only the first expression fails while it is compiled. An unknown field and a wrong comparison
  // raise later, for each session, and count as false without a warning.
  expect(warn).toHaveBeenCalledOnce()
  const viewsOf = (session: Parameters<typeof buildViewContext>[0]) =>
    evaluateViews(buildViewContext(session), views).map((view) => view.id)

  expect(viewsOf({})).toEqual([])
  // The role "plan" of the last message is what sets hasPendingPlan.
  expect(viewsOf({ name: 'x', hasUnread: true, lastMessageRole: 'plan' })).toEqual(['view-new', 'view-plan'])
  expect(viewsOf({ permissionMode: 'safe', isProcessing: true })).toEqual(['view-explore', 'view-processing'])
  // The context keeps only the label's id, so "priority::3" is found as "priority".
  expect(viewsOf({ labels: ['priority::3'], messageCount: 3 })).toEqual([
    '"priority" in labels and messageCount > 2',
  ])
})
