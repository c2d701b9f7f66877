/*
 * Keeps the automations of the window's workspace in the store and carries out what the user does
 * with them. `followAutomations` loads the list anew whenever the workspace, the file, a run or a
 * test gives reason to. The actions look an automation up in that list and send the server its
 * event and index, but leave the list itself alone: it changes only through the next load. Results
 * of tests go into an atom of their own, which in turn triggers a load.
 */
import { errorText } from '@lumet/core/error-text'
import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import {
  automationsAtom,
  automationsErrorAtom,
  automationsToDeleteAtom,
  automationTestsAtom,
} from '@/atoms/automations'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import {
  toExecutionEntry,
  toTestResult,
  type ExecutionEntry,
  type TestResult,
} from '@/lib/automations/execution-entries'
import { parseAutomationsConfig } from '@/lib/automations/read-automations'
import { watchServer } from './leave-server'
import type { Root } from './root'
import { orSayWhyNot } from './say-why-not'

const SHOWN_RUNS = 20

/** Keeps the list of the window's workspace. Gives back its undo. */
export function followAutomations({ api, store }: Root): () => void {
  // Number of the newest load. An answer counts only if its request still has this number, so a
  // slow answer can't overwrite a newer one or land in another workspace's list.
  let lastRequest = 0
  const load = async () => {
    // Counted before the workspace is checked, so that a window without a workspace also turns
    // away answers still on their way.
    const request = ++lastRequest
    const workspaceId = store.get(windowWorkspaceIdAtom)
    if (!workspaceId) return
    try {
      const items = parseAutomationsConfig(await api.getAutomations(workspaceId))
      // The times are an extra: if they can't be had, the list is shown without them.
      const times = await api.getAutomationLastExecuted(workspaceId).catch(() => ({}))
      if (request !== lastRequest) return
      const lastRuns = new Map(Object.entries(times))
      store.set(
        automationsAtom,
        items.map((item) => ({ ...item, lastExecutedAt: lastRuns.get(item.id) })),
      )
      store.set(automationsErrorAtom, null)
    } catch (error) {
      // Only the error is set, so the last list that could be read stays visible beside it.
      if (request === lastRequest) store.set(automationsErrorAtom, errorText(error))
    }
  }
  const loadIfShown = (workspaceId: string) => {
    if (workspaceId === store.get(windowWorkspaceIdAtom)) void load()
  }
  const undos = [
    store.sub(windowWorkspaceIdAtom, () => {
      // Emptied before the load, or the old workspace's automations would stay on screen until the
      // answer comes, and for good if it fails.
      store.set(automationsAtom, [])
      store.set(automationsErrorAtom, null)
      void load()
    }),
    api.onAutomationsChanged(loadIfShown),
    // The list tells when each ran last.
    api.onAutomationRan(loadIfShown),
    api.onReconnected((isStale) => {
      // After a short cut with a good list there is nothing to do. An error is always worth
      // another try, since the cut itself may have caused it.
      if (isStale || store.get(automationsErrorAtom) !== null) void load()
    }),
    // A test is a run, too.
    store.sub(automationTestsAtom, () => void load()),
  ]
  // The subscriptions only tell of changes, so the first list has to be asked for.
  void load()
  return () => undos.forEach((undo) => undo())
}

type Change = (workspaceId: string, item: AutomationListItem) => Promise<unknown>

/** What the user does with automations. The list follows once the server has changed the file. */
export function createAutomationActions({ api, store }: Root) {
  const getWorkspaceId = () => store.get(windowWorkspaceIdAtom)
  const find = (id: string) => store.get(automationsAtom).find((item) => item.id === id)
  // An id that isn't stored in the file means nothing to the server, which then has only event and
  // index to go by.
  const storedId = ({ id, hasStoredId }: AutomationListItem) => (hasStoredId ? id : undefined)

  const change = (id: string, failureKey: string, apply: Change) => {
    const [workspaceId, item] = [getWorkspaceId(), find(id)]
    if (workspaceId && item) void orSayWhyNot(apply(workspaceId, item), failureKey)
  }
  /** One after the other. Says how many were changed, and which were not. */
  const changeAll = async (items: AutomationListItem[], doneKey: string, apply: Change) => {
    // Read once, so that the whole batch goes to the same workspace even if the window moves to
    // another one meanwhile.
    const workspaceId = getWorkspaceId()
    if (!workspaceId) return
    const failed: string[] = []
    const isHere = watchServer({ store })
    for (const item of items) {
      try {
        // Thrown within the `try`, so each item that is left counts as failed and is named in the
        // toast, and none is sent to the wrong server.
        if (!isHere()) throw new Error('The window has gone to another server.')
        await apply(workspaceId, item)
      } catch (error) {
        failed.push(`${item.name}: ${errorText(error)}`)
      }
    }
    // Both toasts can appear: of three items with one failure, two are reported as done and one is
    // named.
    const count = items.length - failed.length
    if (count > 0) toast.success(i18n.t(doneKey, { count }))
    if (failed.length > 0) toast.error(i18n.t('automations.batchFailed', { names: failed.join(', ') }))
  }
  const enable =
    (isEnabled: boolean): Change =>
    (workspaceId, item) =>
      api.setAutomationEnabled(workspaceId, item.event, item.matcherIndex, isEnabled, storedId(item))
  const remove: Change = (workspaceId, item) =>
    api.deleteAutomation(workspaceId, item.event, item.matcherIndex, storedId(item))

  return {
    toggle: (id: string) =>
      change(id, 'toast.failedToToggleAutomation', (workspaceId, item) =>
        enable(!item.enabled)(workspaceId, item),
      ),
    duplicate: (id: string) =>
      change(id, 'toast.failedToDuplicateAutomation', (workspaceId, item) =>
        api.duplicateAutomation(workspaceId, item.event, item.matcherIndex, storedId(item)),
      ),
    /** The window asks first. */
    askToDelete: (ids: string[]) => store.set(automationsToDeleteAtom, ids),
    async delete(ids: string[]): Promise<void> {
      // Closes the question before anything is sent.
      store.set(automationsToDeleteAtom, [])
      // Ids that are no longer in the list drop out. The result is a new array, so sorting it
      // leaves the store's list as it is.
      const items = ids.flatMap((id) => find(id) ?? [])
      if (ids.length === 1) return change(ids[0]!, 'toast.failedToDeleteAutomation', remove)
      // From the end, so that those without an id keep their places.
      items.sort((a, b) => b.matcherIndex - a.matcherIndex)
      // With indexes 0 and 1 in one event, deleting 0 first would move the other to 0, and the
      // call for 1 would miss it. Indexes count within an event, so mixing events in this order
      // does no harm.
      await changeAll(items, 'automations.batchDeleted', remove)
    },
    enableAll: (items: AutomationListItem[], isEnabled: boolean) =>
      changeAll(
        items,
        isEnabled ? 'automations.batchEnabled' : 'automations.batchDisabled',
        enable(isEnabled),
      ),

    async test(id: string): Promise<void> {
      const [workspaceId, item] = [getWorkspaceId(), find(id)]
      if (!workspaceId || !item) return
      // Merges by id, so results of other automations stay. Each call also makes
      // `followAutomations` load again, once for 'running' and once for the outcome.
      const show = (result: TestResult) =>
        store.set(automationTestsAtom, (results) => ({ ...results, [id]: result }))
      show({ state: 'running' })
      const { actions, permissionMode, labels, timezone, name: automationName } = item
      try {
        const run = { actions, permissionMode, labels, timezone }
        const request = { workspaceId, automationId: id, automationName, ...run }
        show(toTestResult((await api.testAutomation(request)).actions))
      } catch (error) {
        show({ state: 'error', stderr: errorText(error) })
      }
    },
    /** The last ones, newest first. */
    async getHistory(id: string): Promise<ExecutionEntry[]> {
      const workspaceId = getWorkspaceId()
      if (!workspaceId) return []
      // The automation may have left the list while its runs are still asked for; the entries then
      // get an empty event.
      const event = find(id)?.event ?? ''
      // A history that can't be fetched looks the same as an empty one.
      const runs = await api.getAutomationHistory(workspaceId, id, SHOWN_RUNS).catch(() => [])
      return runs.map((run) => toExecutionEntry(run, event))
    },
    /** Calls its webhooks again. */
    async replay(id: string, event: string): Promise<void> {
      const workspaceId = getWorkspaceId()
      if (!workspaceId) return
      try {
        const { results } = await api.replayAutomation(workspaceId, id, event)
        // One failed webhook makes the whole replay a failure. Failures with the error 'timeout'
        // and with only status 500 are joined to 'timeout, 500', and the `catch` below shows them.
        const failed = results.filter(({ success }) => !success)
        if (failed.length === 0) toast.success(i18n.t('toast.webhookReplayCompleted'))
        else throw new Error(failed.map(({ error, statusCode }) => error ?? statusCode).join(', '))
      } catch (error) {
        toast.error(i18n.t('toast.replayFailed', { error: errorText(error) }))
      }
    },
  }
}
