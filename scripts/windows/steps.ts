/*
 * Plays a person at one window: each call of `takeStep` picks a chat and a weighted random action,
 * and carries it out through the page's store, actions and API. Calls may overlap, because the
 * caller does not always wait for the last one, and other windows change the same server
 * meanwhile. So a step looks up its chat, message or source in the store when it starts, and does
 * nothing if there is none. Steps that fail are logged and do not stop the work.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { i18n } from '@lumet/shared/i18n/setup'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import { findOpenPlan } from '@lumet/shared/sessions/open-plan'
import { automationsAtom } from '@/atoms/automations'
import { labelsAtom, sessionStatusesAtom, sourcesAtom } from '@/atoms/page-cells'
import { loadedSessionsAtom, sessionAtomFamily, workspaceSessionsAtom } from '@/atoms/sessions'
import { pendingPermissionsAtom, windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { getWorkspaceSessionMetas } from '@/atoms/workspace-sessions'
import { buildPlanApprovalMessage } from '@/lib/composer/plan-approval-message'
import { createAutomationActions } from '@/operations/automations'
import { changeChatSettings } from '@/operations/chat-settings'
import { chooseDataSource } from '@/operations/choose-data-source'
import { requireShownServer, watchServer } from '@/operations/leave-server'
import { handleRespondToCredential, handleRespondToPermission } from '@/operations/pending-requests'
import { handleSendMessage } from '@/operations/send-message'
import { stopSession } from '@/operations/stop-session'
import { handleSelectWorkspace } from '@/operations/switch-workspace'
import type { Page } from './page'

/**
 * Only `begin` looks at this limit. Branches, copies and chats begun at the same moment can go
 * beyond it.
 */
const MAX_CHATS = 12

/** What people say; "answers" knows what the model does for it. */
const ORDERS = [
  ...['hello', 'hello', 'hello', 'run sleep 0.5; echo', 'run touch', 'run touch'],
  ...['ask', 'ask', 'plan', 'plan', 'slow', 'fail', 'label'],
]

/**
 * Each entry changes a single setting. "ask" stands here twice so that it is drawn more often than
 * the other modes.
 */
const SETTINGS = [
  ...(['off', 'low', 'medium', 'high'] as const).map((thinkingLevel) => ({ thinkingLevel })),
  ...(['ask', 'ask', 'auto-edit', 'allow-all', 'safe'] as const).map((permissionMode) => ({
    permissionMode,
  })),
  ...['scripted-model', 'other-model'].map((model) => ({ model })),
  ...['/tmp', '/usr'].map((workingDirectory) => ({ workingDirectory })),
]

const getWorkspaceId = ({ root }: Page): string => root.store.get(windowWorkspaceIdAtom)!
/**
 * A chat without messages in the store reads as empty, so the steps that look for a message in it
 * find none and end.
 */
const readMessages = ({ root }: Page, id: string) => root.store.get(sessionAtomFamily(id))?.messages ?? []
const order = (page: Page): string => page.makeText(page.random.pick(ORDERS))

/**
 * Hidden chats are left out, so no step chooses one as its target.
 */
function listChats(page: Page): string[] {
  const metas = getWorkspaceSessionMetas(page.root.store.get(workspaceSessionsAtom), getWorkspaceId(page))
  return metas.filter(({ hidden }) => !hidden).map(({ id }) => id)
}

async function begin(page: Page): Promise<void> {
  if (listChats(page).length >= MAX_CHATS) return
  // Kept from before the wait, because another step can move the window to a different workspace
  // while the chat is being created.
  const workspaceId = getWorkspaceId(page)
  const text = order(page)
  const { id } = await page.actions.onCreateSession(workspaceId, {
    slugHint: text,
    firstMessageId: generateMessageId(),
  })
  // Not awaited, so the chat can be opened while its first message is still on the way.
  void handleSendMessage(page.root, id, text)
  // If the window has moved on in the meantime, the new chat stays unopened, as it does not belong
  // to the list now shown.
  if (getWorkspaceId(page) === workspaceId) page.show(id)
}

async function sendFile(page: Page, id: string): Promise<void> {
  const title = page.makeText('file')
  const name = `${title}.txt`
  // Long ones travel in pieces.
  const text = title.repeat(page.random.pick([1, 10_000, 200_000]))
  // The size counts characters, which equals the number of bytes as long as the text is plain
  // ASCII. A title of 8 characters repeated 200,000 times makes 1,600,000.
  const file = { type: 'text' as const, path: name, name, mimeType: 'text/plain', size: text.length, text }
  const base64 = Buffer.from(text).toString('base64')
  await handleSendMessage(page.root, id, order(page), [{ ...file, base64 }])
}

/** Says the last message anew, in the same words or others. */
async function repeat(page: Page, id: string): Promise<void> {
  // A message that still waits in the queue is passed over: with one said and a later one queued,
  // the earlier one is repeated.
  const last = readMessages(page, id).findLast(({ role, isQueued }) => role === 'user' && !isQueued)
  if (!last) return
  const messageId = last.id
  await page.root.api.sessionCommand(
    id,
    page.random.chance(0.3)
      ? { type: 'retryMessage', messageId }
      : { type: 'updateMessageContent', messageId, content: order(page) },
  )
}

async function branch(page: Page, id: string): Promise<void> {
  // Only a finished answer can be branched from; one that is intermediate or still streaming is
  // skipped in favour of an earlier one.
  const isEnd = (role: string, isOnTheWay?: boolean) => role === 'assistant' && !isOnTheWay
  const answer = readMessages(page, id).findLast(({ role, isIntermediate, isStreaming }) =>
    isEnd(role, isIntermediate || isStreaming),
  )
  if (!answer) return
  const from = { branchFromMessageId: answer.id, branchFromSessionId: id }
  const workspaceId = getWorkspaceId(page)
  page.show((await page.actions.onCreateSession(workspaceId, { ...from, name: page.makeText('Branch') })).id)
}

async function copy(page: Page, id: string): Promise<void> {
  const { api, store } = page.root
  const { id: workspaceId } = page.random.pick(store.get(workspacesAtom))
  // The watch has to begin before the export. If the window goes to another server during it, the
  // check afterwards throws, and the bundle is not imported into a server where the chosen
  // workspace may not exist.
  const isHere = watchServer(page.root)
  const bundle = await api.exportSession(id)
  requireShownServer(page.root, isHere)
  await api.importSession(workspaceId, bundle, 'fork')
}

async function annotate(page: Page, id: string): Promise<void> {
  const { random, root } = page
  const message = random.pick(readMessages(page, id).filter(({ role }) => role === 'assistant'))
  if (!message) return
  // A message that has a note loses its first one, and a message without any gets one, so that
  // notes do not pile up and both commands are used.
  const [known] = message.annotations ?? []
  const target = { source: { sessionId: id, messageId: message.id }, selectors: [] }
  const annotation = {
    id: page.makeText('note'),
    schemaVersion: 1,
    createdAt: 1,
    intent: 'highlight',
  } as const
  await root.api.sessionCommand(
    id,
    known
      ? { type: 'removeAnnotation', messageId: message.id, annotationId: known.id }
      : { type: 'addAnnotation', messageId: message.id, annotation: { ...annotation, body: [], target } },
  )
}

/** Any question that is on show in this window. */
async function answer(page: Page): Promise<void> {
  const { random, root } = page
  // Both defaults are needed: with nothing pending the pick gives no entry, and a chat can be left
  // with an empty list. Of several requests in one chat only the first is answered; the others
  // wait for a later step.
  const [id, [request] = []] = random.pick([...root.store.get(pendingPermissionsAtom)]) ?? []
  if (!id || !request) return
  // The choice goes along with every response, whether the request is granted (7 in 10) or
  // refused.
  const answers = { 0: random.pick(['Blue', 'Green']) }
  await handleRespondToPermission(root, id, request.requestId, random.chance(0.7), false, { answers })
}

async function askForSignIn(page: Page, id: string): Promise<void> {
  // The order has to name a source that the window knows, which is why it is built here and not
  // taken from `ORDERS`. `signIn` later answers the request that may come of it.
  const source = page.random.pick(page.root.store.get(sourcesAtom))
  if (source) await handleSendMessage(page.root, id, `sign-in ${source.config.slug} ${page.makeText('')}`)
}

async function signIn(page: Page): Promise<void> {
  const { random, root } = page
  // Goes through all loaded chats, not just the one chosen for the step, and stops after the first
  // request that it answers.
  for (const id of root.store.get(loadedSessionsAtom)) {
    const request = readMessages(page, id).find(({ authStatus }) => authStatus === 'pending')
    if (!request) continue
    const response = random.chance(0.3) ? { cancelled: true } : { value: page.makeText('key') }
    // Awaited before the return, so that a failure still reaches the log in `takeStep`.
    return void (await handleRespondToCredential(root, id, request.authRequestId!, response))
  }
}

async function approvePlan(page: Page): Promise<void> {
  const { root } = page
  // Takes the first listed chat with an open plan. Chats whose messages are not in the store count
  // as having none, so a plan there waits until the chat has been loaded.
  const id = listChats(page).find((chat) => findOpenPlan(readMessages(page, chat)))
  if (id) await handleSendMessage(root, id, buildPlanApprovalMessage(i18n.t))
}

async function chooseData(page: Page, id: string): Promise<void> {
  const { random, root } = page
  // The source's id is valid only on the server that listed it, so the choice is given up if the
  // window changes servers during the request.
  const isHere = watchServer(root)
  const source = random.pick(await root.api.getTavrelDataSources())
  requireShownServer(root, isHere)
  await chooseDataSource(root, getWorkspaceId(page), id, source.id)
}

async function changeSources(page: Page): Promise<void> {
  const { random, root } = page
  const [workspaceId, sources] = [getWorkspaceId(page), root.store.get(sourcesAtom)]
  // Keeps the number small: with three sources one is deleted, with two another is created.
  // Windows that act at the same moment can overshoot this for a while.
  if (sources.length > 2) return root.api.deleteSource(workspaceId, random.pick(sources).config.slug)
  const api = { baseUrl: 'http://127.0.0.1:9', authType: 'bearer' as const }
  await root.api.createSource(workspaceId, {
    name: page.makeText('Source'),
    type: 'api',
    provider: 'shop',
    api,
  })
}

async function changeLabels(page: Page): Promise<void> {
  const { random, root } = page
  const [workspaceId, labels] = [getWorkspaceId(page), root.store.get(labelsAtom)]
  // The same balance as for sources, around five: six labels lose one, five gain one.
  if (labels.length > 5) await root.api.deleteLabel(workspaceId, random.pick(labels).id)
  else await root.api.createLabel(workspaceId, { name: page.makeText('Label') })
}

async function changeAutomations(page: Page): Promise<void> {
  const { random, root } = page
  const automations = root.store.get(automationsAtom)
  // Without any automation there is nothing to toggle or duplicate, so an empty list stays empty
  // as far as this step goes.
  const automation = random.pick(automations)
  if (!automation) return
  const actions = createAutomationActions(root)
  // Duplicates are what makes the list grow here, and from four on one is deleted instead. Only
  // the deletion is awaited; the other two let the step end at once.
  if (automations.length > 3) await actions.delete([automation.id])
  else void actions[random.pick(['toggle', 'duplicate'] as const)](automation.id)
}

/** Sometimes there and back at once. */
async function goElsewhere(page: Page): Promise<void> {
  const { random, root } = page
  // Read before the switch begins, since afterwards the store may already name the new workspace.
  const before = getWorkspaceId(page)
  const going = handleSelectWorkspace(root, random.pick(root.store.get(workspacesAtom)).id)
  // In one case out of four the step goes on and returns after at most 700 ms, whether or not the
  // first switch has finished. This makes two switches overlap.
  if (random.chance(0.75)) return going
  await sleep(random.between(0, 700))
  await handleSelectWorkspace(root, before)
}

async function sayAndLeave(page: Page, id: string): Promise<void> {
  // Begun but not awaited, so that the window leaves while the message is under way. It is awaited
  // after the switch, and the step ends only when both are through.
  const sent = handleSendMessage(page.root, id, order(page))
  await goElsewhere(page)
  await sent
}

/**
 * Tosses a coin for each value and keeps their order. The result can be empty, which takes all
 * labels or sources away from the chat.
 */
const pickSome = <Value>({ random }: Page, values: readonly Value[]) =>
  values.filter(() => random.chance(0.5))

/** How often each is taken, and what it does to a chat or to the workspace. */
const STEPS: Record<string, [weight: number, step: (page: Page, id: string) => unknown]> = {
  begin: [4, begin],
  say: [14, (page, id) => handleSendMessage(page.root, id, order(page))],
  sendFile: [3, sendFile],
  tellOther: [
    1,
    (page, id) =>
      handleSendMessage(page.root, id, `tell ${page.random.pick(listChats(page))} ${order(page)}`),
  ],
  compact: [1, ({ root }, id) => handleSendMessage(root, id, '/compact')],
  stop: [3, (page, id) => stopSession(page.root.store, id, page.root.api)],
  repeat: [3, repeat],
  branch: [1, branch],
  copy: [0.5, copy],
  delete: [1.5, ({ actions }, id) => actions.onDeleteSession(id, true)],
  show: [12, ({ show }, id) => show(id)],
  showNone: [1, ({ show }) => show(null)],
  goElsewhere: [4, goElsewhere],
  sayAndLeave: [2, sayAndLeave],
  type: [
    8,
    (page, id) => page.root.drafts.setText(id, page.random.chance(0.25) ? '' : page.makeText('Draft of')),
  ],
  answer: [14, answer],
  approvePlan: [4, approvePlan],
  askForSignIn: [1, askForSignIn],
  signIn: [2, signIn],
  set: [5, (page, id) => changeChatSettings(page.root, id, page.random.pick(SETTINGS))],
  chooseData: [2, chooseData],
  rename: [2, (page, id) => page.actions.onRenameSession(id, page.makeText('Name'))],
  newTitle: [0.5, ({ root }, id) => root.api.sessionCommand(id, { type: 'refreshTitle' })],
  label: [
    2,
    (page, id) =>
      page.actions.onSessionLabelsChange(
        id,
        pickSome(page, page.root.store.get(labelsAtom)).map((label) => label.id),
      ),
  ],
  status: [
    2,
    ({ actions, random, root }, id) =>
      actions.onSessionStatusChange(id, random.pick(root.store.get(sessionStatusesAtom))?.id ?? 'todo'),
  ],
  useSources: [
    1,
    (page, id) =>
      page.actions.onSessionSourcesChange(
        id,
        pickSome(page, page.root.store.get(sourcesAtom)).map(({ config }) => config.slug),
      ),
  ],
  annotate: [1, annotate],
  flag: [1, ({ actions }, id) => actions.onFlagSession(id)],
  unflag: [1, ({ actions }, id) => actions.onUnflagSession(id)],
  archive: [1, ({ actions }, id) => actions.onArchiveSession(id)],
  unarchive: [1, ({ actions }, id) => actions.onUnarchiveSession(id)],
  markUnread: [1, ({ actions }, id) => actions.onMarkSessionUnread(id)],
  markRead: [1, ({ actions }, id) => actions.onMarkSessionRead(id)],
  markAllRead: [0.4, ({ actions }) => actions.onMarkAllSessionsRead()],
  share: [
    0.5,
    ({ random, root }, id) => {
      const type = random.pick(['shareToViewer', 'updateShare', 'revokeShare'] as const)
      return root.api.sessionCommand(id, { type })
    },
  ],
  sources: [1.5, changeSources],
  labels: [0.8, changeLabels],
  automations: [0.6, changeAutomations],
  orderStatuses: [
    0.5,
    ({ random, root }) => {
      // `map` makes a new array, so the sorting below does not disturb the list in the store. The
      // random comparison gives no even shuffle, but each id stays in the list exactly once.
      const ids = root.store.get(sessionStatusesAtom).map(({ id }) => id)
      return root.api.reorderStatuses(
        root.store.get(windowWorkspaceIdAtom)!,
        ids.sort(() => random.between(-1, 1)),
      )
    },
  ],
}

/** What these call directly, no page offers while its window is between two servers. */
const LOCKED_STEPS = [
  ...['repeat', 'annotate', 'newTitle', 'share', 'sources', 'labels', 'automations', 'orderStatuses'],
  ...['branch', 'copy'],
]

/**
 * Holds each name ten times its weight: 140 entries for `say`, 5 for `copy`. A weight must
 * therefore be a multiple of 0.1, as an array cannot have a fractional length and 0.25 would throw
 * on loading.
 */
const BAG = Object.entries(STEPS).flatMap(([name, [weight]]) => Array<string>(weight * 10).fill(name))

/** Most often in the chat that is shown. */
export async function takeStep(page: Page): Promise<void> {
  const { random } = page
  const chats = listChats(page)
  // The shown chat can be hidden or belong to another workspace, so it counts only if it is in the
  // list.
  const shown = page.getShownId()
  // Six times in ten the shown chat is taken. Otherwise one of the first eight is drawn, which may
  // be the shown one again.
  const id = shown && chats.includes(shown) && random.chance(0.6) ? shown : random.pick(chats.slice(0, 8))
  const usual = id ? random.pick(BAG) : 'begin'
  // Roaming overrides even the first `begin`, so a window without chats can still move on.
  const name = random.chance(page.roaming) ? 'goElsewhere' : usual
  // Logged before the step runs: a line without a later "done" or "failed" points to a step that
  // never came back.
  console.log('step', name, id)
  try {
    // Stands inside the `try`, so a locked step between two servers is logged as failed and leaves
    // the window's work going.
    if (LOCKED_STEPS.includes(name)) requireShownServer(page.root)
    // Without a chat only `begin` and `goElsewhere` can come up, and neither uses the id, so the
    // empty one never reaches a server.
    await STEPS[name]![1](page, id ?? '')
    console.log('done', name, id)
  } catch (error) {
    console.log('failed', name, id, error)
  }
}
