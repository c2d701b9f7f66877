/*
 * Carries out an agent's requests in one browser page. Apart from navigate, windowResize and
 * getDownloads, they run through inPage, which waits until the page is ready and then works under
 * a time limit, as long as the agent's turn lasts. Acts go through actInPage, which refuses them
 * while refs.isOutdated is set. A snapshot or a whole screenshot goes through look, which clears
 * that flag, so an agent whose page has changed must look before it acts again. The operations
 * share refs, the journal, the time of the last act and the number of downloads already told.
 */
import { failAfter } from '@lumet/core/time-limit'
import type { BrowserPageOperations, PageDownload } from '@lumet/shared/protocol/browser-page'
import { checkRegularFile } from '@lumet/shared/utils/regular-files'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'
import { actOnElement } from './act-on-element'
import { followArrival } from './arrival'
import { clickElement } from './click-element'
import { readDocumentFile } from './document-file'
import type { ElementPlace, ElementRefs } from './element-refs'
import { findFocused } from './elements'
import { evaluate } from './evaluate'
import { fill, readField, select, upload } from './form-fields'
import { PageJournal } from './journal'
import { pressKey, typeText } from './keys'
import { goInHistory, goTo, KEPT_FOR_USER, readHistory } from './navigation'
import { CRASHED, failOnCrash, freeFromScript, LIMIT_MS } from './page-limits'
import { requirePictured } from './pictured-place'
import { dragBetween, pointAt, press, scroll } from './pointer'
import { ACTIVE, findRow, showRow, type Row } from './rows'
import { capture, captureRegion } from './screenshots'
import { findSecurityCheck } from './security-check'
import { readPage } from './snapshot'
import { followTypedText } from './typed-text'

/** Under the same names and at the same places, there may be another customer's order by now. */
const OUTDATED =
  'Nothing was done: since you last looked, the user has worked in this page, or it has gone to another address. Take a new snapshot, and see whether it still shows what you mean.'

/** A form may have been sent, whose answer takes long. */
const MAY_BE_DONE = ' This may have been done all the same: look at the page before you repeat it.'

const DOWNLOAD_LIMIT_MS = 5 * 60_000
const LOOK_MS = 100
/** Each click waits for it. */
const CHECK_LIMIT_MS = 10_000

/** What the operations need beside the page. */
export interface PageHost {
  pane: Promise<Pane>
  toAddress(typed: string): Promise<string>
  /** Gives the real path, or fails for a file that no site may get. */
  checkFile: (path: string) => Promise<string>
  clipboard: { read(): Promise<string>; write(text: string): Promise<void> }
  resize(width: number, height: number): Promise<{ width: number; height: number }>
  /**
   * getDownloads tells old from new by place alone, so new ones must come at the end and none may
   * drop out.
   */
  downloads(): PageDownload[]
  /** Resolves once the user holds nothing in the page with the mouse. */
  untilLetGo(): Promise<void>
  hasCrashed(): boolean
  /** Of the agent that has the page: none once the user has stopped it, and another one when it goes on after that. */
  agentTurn(): number | undefined
}

/** Does what an agent asks for in one page. A page that hangs ends the work with an error, not the agent's turn. */
export function createPageOperations(
  host: PageHost,
  refs: ElementRefs,
  journal: PageJournal,
): BrowserPageOperations {
  // Begun once for the page, before any operation asks, so that all of them wait on the same
  // untilThere.
  const opened = host.pane.then((pane) => ({ pane, untilThere: followArrival(pane) }))
  // Without a handler here, a pane that fails before the first operation would raise an unhandled
  // rejection.
  opened.catch(() => {
    // Each operation tells it by itself.
  })
  // The order matters: what the user does with the mouse may lead to another page, so arrival is
  // awaited only after the user has let go.
  const begin = async (): Promise<Pane> => {
    const { pane, untilThere } = await opened
    await host.untilLetGo()
    await untilThere()
    await journal.follow(pane)
    return pane
  }
  const inPage = async <Result>(
    work: (pane: Pane, requireTurn: () => void) => Promise<Result>,
    { limitMs = LIMIT_MS, leavesPage = false, isAct = false } = {},
  ): Promise<Result> => {
    // Read before the first wait, so that a stop during any later wait shows as a difference.
    // Where no agent has the page at this point, the turn is not compared at all.
    const turn = host.agentTurn()
    let isLate = false
    const requireTurn = () => {
      // Once the agent was told so, it may do the same again.
      if (isLate) throw new Error('The time is over.')
      if (turn !== undefined && host.agentTurn() !== turn) {
        throw new Error('The user has stopped the agent. Nothing was done.')
      }
    }
    const pane = await host.pane
    // Going back or forward leaves the page, so a crash does not keep it from being tried.
    if (host.hasCrashed() && !leavesPage) throw new Error(CRASHED)
    // Call it only once the time is over: beside giving the message, it sets off freeFromScript,
    // without waiting for it, so that the error is not held up.
    const explain = () => {
      void freeFromScript(pane)
      return `The page did not answer within ${limitMs / 1000} s.${isAct ? MAY_BE_DONE : ''}`
    }
    // The wait in begin counts toward the limit too. The turn is checked after it, and work gets
    // the same check to repeat after waits of its own, right before it touches the page.
    const working = begin().then((ready) => {
      requireTurn()
      return work(ready, requireTurn)
    })
    // A failure here does not stop work that is still running. Setting isLate does: its next
    // requireTurn throws, so it cannot act after the agent has had its answer.
    return failAfter(failOnCrash(pane, working), limitMs, () => new Error(explain())).finally(() => {
      isLate = true
    })
  }
  const typed = followTypedText(refs, journal)
  // Before the first act it is later than any time, so that nothing counts as sent since.
  let lastAct = Infinity
  // Takes no options, so each act has the usual limit, and its timeout message warns that it may
  // have been done.
  const actInPage: typeof inPage = (work) =>
    inPage(
      async (pane, requireTurn) => {
        // Checked after begin, so that what the user did during the wait counts too.
        if (refs.isOutdated) throw new Error(OUTDATED)
        lastAct = Date.now()
        const result = await work(pane, requireTurn)
        // Runs before the result is given, so if this check fails, the act fails, although its
        // work is done.
        await typed.check(pane)
        return result
      },
      { isAct: true },
    )
  const look = <Result>(work: (pane: Pane, wasOutdated: boolean) => Promise<Result>) =>
    inPage(async (pane) => {
      // Asked before the work, so that it tells of the moment when the look began.
      const isSending = journal.isSending(lastAct)
      // The flag is cleared before the work, not after it: if the user steps in while the page is
      // being read, it is set again and stays set for the next act.
      const { isOutdated } = refs
      refs.isOutdated = false
      // What the user has typed there since is not the agent's.
      if (isOutdated) typed.forget()
      return { ...(await work(pane, isOutdated)), ...(isSending && { isSending }) }
    })
  // Binds an act to a ref from an earlier snapshot. actOnElement finds the place and the row, and
  // the act also gets requireTurn for a last check of its own.
  const onElement = <Result>(
    ref: string,
    act: (pane: Pane, place: ElementPlace, row: Row | undefined, requireTurn: () => void) => Promise<Result>,
  ) =>
    actInPage((pane, requireTurn) =>
      actOnElement(pane, refs, ref, requireTurn, (place, row) => act(pane, place, row, requireTurn)),
    )
  let toldDownloads = 0
  const readLastDialog = () => journal.console.findLast(({ level }) => level === 'dialog')
  /** Fails where the page has stayed for what its user has typed. */
  const leave = async <Result>(work: Promise<Result>): Promise<Result> => {
    // The work has already begun, but no other code runs between its first wait and this line, so
    // a dialog that comes during that wait counts as new.
    const before = readLastDialog()
    // Its failure is put aside for now, since a page that stayed for its user is the better
    // explanation. Otherwise the return below passes the failure on.
    await work.catch(() => {})
    const last = readLastDialog()
    // Compares the entries themselves, not their texts, so an older dialog with the same text does
    // not count.
    if (last !== before && last?.text === KEPT_FOR_USER) throw new Error(KEPT_FOR_USER)
    return work
  }
  const goBy = (steps: -1 | 1) => inPage((pane) => leave(goInHistory(pane, steps)), { leavesPage: true })
  const untilText = async (pane: Pane, text: string, limitMs: number) => {
    const end = Date.now() + limitMs
    // The text goes in as a JSON string, so quotes and line breaks in it stay part of the text.
    // The page is looked at before the clock, so even a limit of 0 gets one look.
    while (!(await evaluate<boolean>(pane, `document.body.innerText.includes(${JSON.stringify(text)})`))) {
      if (Date.now() > end) throw new Error(`The page did not show "${text}" within ${limitMs / 1000} s.`)
      await sleep(LOOK_MS)
    }
  }

  return {
    // Stays outside inPage, so that a crashed page can still be left for another address.
    navigate: async (text) => {
      const url = await host.toAddress(text)
      return leave(goTo(await host.pane, url))
    },
    getAccessibilitySnapshot: (choose = (elements) => elements) =>
      look(async (pane, wasOutdated) => {
        // Read before the rest: a page that finishes loading during the reading is still marked as
        // a part, as some of it may have been read too early.
        const isPart = await evaluate<boolean>(pane, `document.readyState === 'loading'`, { isAct: false })
        const [page, { currentIndex, entries }, file] = await Promise.all([
          readPage(pane, refs),
          readHistory(pane),
          readDocumentFile(pane),
        ])
        const { url, title } = entries[currentIndex]!
        // The search can ask for the row of an element. It gets one only for a control whose row
        // says more than its name.
        const elements = choose(page.elements, ({ ref, role, name }) => {
          const text = ref && ACTIVE.test(role) && findRow(page, refs, ref)?.text
          return text && text !== name ? showRow(text) : undefined
        })
        // A search may show nothing of what has become another customer's.
        if (wasOutdated) refs.forgetTold()
        // Only the elements that were chosen count as told, and this must come after forgetTold,
        // which would drop them.
        refs.tell(page, elements)
        const { hasUndrawnRows } = page
        const part = { ...(isPart && { isPart }), ...(hasUndrawnRows && { hasUndrawnRows }) }
        return { url, title, elements, ...part, ...(file && { file }) }
      }),
    clickElement: async (ref, { waitFor, timeoutMs = LIMIT_MS } = {}) => {
      await onElement(ref, clickElement)
      // Outside the click's own time limit, so timeoutMs may be longer than that.
      if (waitFor) await journal.untilQuiet(timeoutMs)
    },
    clickAtCoordinates: (x, y) =>
      actInPage(async (pane, requireTurn) => {
        // The pointer moves first, since hovering may open or shift something. What lies there is
        // compared after that, and the turn is checked last, right before the press.
        await pointAt(pane, { x, y })
        await requirePictured(pane, refs, { x, y })
        requireTurn()
        await press(pane, { x, y })
      }),
    drag: (x1, y1, x2, y2) =>
      actInPage(async (pane, requireTurn) => {
        const from = { x: x1, y: y1 }
        const to = { x: x2, y: y2 }
        // Both ends are compared before the button goes down, so a drag does not begin towards a
        // changed target.
        await requirePictured(pane, refs, from)
        await requirePictured(pane, refs, to)
        requireTurn()
        await dragBetween(pane, from, to)
      }),
    fillElement: (ref, value) =>
      onElement(ref, async (pane, place, row) => {
        const held = await fill(pane, place, row, value)
        // Where fill gives nothing back, the value is noted with line breaks as a text field holds
        // them: "a\r\nb" becomes "a\nb".
        await typed.noteTyped(pane, place, held ?? value.replace(/\r\n?/g, '\n'))
        return held
      }),
    typeText: (text) =>
      actInPage(async (pane) => {
        await typeText(pane, text)
        // There is no ref here, so the field is looked up by focus after typing and its real value
        // is read back. Without such a field nothing is noted, but an empty value is.
        const field = await findFocused(pane).catch(() => undefined)
        const held = field && (await readField(pane, field))?.value
        if (held !== undefined) await typed.noteTyped(pane, field!, held)
      }),
    selectOption: (ref, value) => onElement(ref, (pane, place, row) => select(pane, place, row, value)),
    setClipboard: (text) => inPage(() => host.clipboard.write(text)),
    getClipboard: () => inPage(() => host.clipboard.read()),
    screenshot: (options = {}) => look((pane) => capture(pane, refs, options)),
    // Not a look: it leaves isOutdated as it is, so acts stay refused until a snapshot or a whole
    // screenshot.
    screenshotRegion: (region) => inPage((pane) => captureRegion(pane, refs, region)),
    getConsoleLogs: ({ limit = 50 } = {}) => inPage(() => Promise.resolve(journal.console.slice(-limit))),
    getNetworkLogs: ({ limit = 50 } = {}) => inPage(() => Promise.resolve(journal.network.slice(-limit))),
    windowResize: (width, height) => host.resize(width, height),
    waitFor: (condition, limitMs = LIMIT_MS) =>
      inPage(
        (pane) =>
          'text' in condition ? untilText(pane, condition.text, limitMs) : journal.untilQuiet(limitMs),
        { limitMs: limitMs + 2000 },
      ),
    sendKey: (key) => actInPage((pane) => pressKey(pane, key)),
    getDownloads: async ({ wait = false } = {}) => {
      const end = Date.now() + DOWNLOAD_LIMIT_MS
      // Many pages first fetch what they then save.
      if (wait && host.downloads().length === toldDownloads)
        await journal.untilQuiet(LIMIT_MS).catch(() => {})
      // When the time is over, this does not fail: downloads that still run are given with that
      // state.
      while (wait && host.downloads().some(({ state }) => state === 'running') && Date.now() < end) {
        await sleep(LOOK_MS)
      }
      const known = toldDownloads
      const downloads = host.downloads()
      toldDownloads = downloads.length
      // With 2 told before and 3 now, the first two are marked as known and the third is new.
      return downloads.map((download, i) => ({ ...download, ...(i < known && { isKnown: true }) }))
    },
    uploadFile: async (ref, paths) => {
      // All paths are checked before the page is touched, so one bad path stops the whole upload.
      // The field gets the real paths that were checked, not those that were typed.
      const files = await Promise.all(paths.map(host.checkFile))
      // Of a folder, some fields take all that lies in it, keys too.
      await Promise.all(files.map(checkRegularFile))
      await onElement(ref, (pane, place, row) => upload(pane, place, row, files))
    },
    // Not an act for actInPage, so it also works while the refs are outdated.
    scroll: (direction, pixels) => inPage((pane) => scroll(pane, direction, pixels)),
    goBack: () => goBy(-1),
    goForward: () => goBy(1),
    evaluate: (expression) =>
      inPage((pane) => {
        pane.noteAct()
        // Ends a second before the limit of inPage, so that a slow script is usually reported by
        // evaluate itself.
        return evaluate(pane, expression, { limitMs: LIMIT_MS - 1000 })
      }),
    detectSecurityChallenge: () => inPage(findSecurityCheck, { limitMs: CHECK_LIMIT_MS }),
  }
}
