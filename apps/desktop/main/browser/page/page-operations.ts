import { failAfter } from '@lumet/core/time-limit'
import type { BrowserPageOperations, PageDownload } from '@lumet/shared/protocol/browser-page'
import { checkRegularFile } from '@lumet/shared/utils/regular-files'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'
import { followArrival } from './arrival'
import { findClickPoint, findFreePoint, findOwnPart, NOT_CLICKED } from './click-point'
import { readDocumentFile } from './document-file'
import type { ElementPlace, ElementRefs } from './element-refs'
import { bringToRest } from './elements'
import { evaluate } from './evaluate'
import { fill, select, upload } from './form-fields'
import { PageJournal } from './journal'
import { pressKey, typeText } from './keys'
import { goInHistory, goTo, KEPT_FOR_USER, readHistory } from './navigation'
import { dragBetween, pointAt, press, scroll } from './pointer'
import { readRow, PAGE_CHANGED } from './row-text'
import { withoutRow } from './rows'
import { capture, captureRegion } from './screenshots'
import { findSecurityCheck } from './security-check'
import { watchPress } from './watch-press'
import { readElements, readName } from './snapshot'
import { describeTold, findOther, isCalledSo, tellFilled } from './told-elements'
import { CRASHED, failOnCrash, freeFromScript, LIMIT_MS } from './page-limits'

const DOWNLOAD_LIMIT_MS = 5 * 60_000
const LOOK_MS = 100
/** Each click waits for it. */
const CHECK_LIMIT_MS = 10_000
const MAX_TRIES = 5

/** What the operations need beside the page. */
export interface PageHost {
  pane: Promise<Pane>
  toAddress(typed: string): Promise<string>
  /** Gives the real path, or fails for a file that no site may get. */
  checkFile: (path: string) => Promise<string>
  clipboard: { read(): Promise<string>; write(text: string): Promise<void> }
  resize(width: number, height: number): Promise<{ width: number; height: number }>
  downloads(): PageDownload[]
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
  const opened = host.pane.then((pane) => ({ pane, untilThere: followArrival(pane) }))
  opened.catch(() => {
    // Each operation tells it by itself.
  })
  const begin = async (): Promise<Pane> => {
    const { pane, untilThere } = await opened
    await untilThere()
    await journal.follow(pane)
    return pane
  }
  const inPage = async <Result>(
    work: (pane: Pane, requireTurn: () => void) => Promise<Result>,
    limitMs = LIMIT_MS,
    { leavesPage = false } = {},
  ): Promise<Result> => {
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
    if (host.hasCrashed() && !leavesPage) throw new Error(CRASHED)
    const explain = () => {
      void freeFromScript(pane)
      return `The page did not answer within ${limitMs / 1000} s.`
    }
    const working = begin().then((ready) => {
      requireTurn()
      return work(ready, requireTurn)
    })
    return failAfter(failOnCrash(pane, working), limitMs, () => new Error(explain())).finally(() => {
      isLate = true
    })
  }
  /** Nothing the last time: in rows that change all the time, the agent could do nothing otherwise. */
  const readRowFor = async (pane: Pane, ref: string, tries: number) =>
    tries < MAX_TRIES ? readRow(pane, refs.find(ref)) : undefined
  /** Lists that draw their rows anew keep the elements: the "Delete" of one row may be that of another now. */
  const findTold = async (pane: Pane, name: string, requireTurn: () => void): Promise<ElementPlace> => {
    const place = refs.find(name)
    // Lists that draw no more than what is seen change what their rows show as they are scrolled.
    await bringToRest(pane, place).catch(() => {
      // What can't be seen may still take a file or a choice.
    })
    const ref = refs.name(place)
    const told = refs.told.get(ref)
    // A large page takes a second to read.
    const isAlone = told?.row.length === 0 && !told.question
    const isSure = !told || (isAlone && isCalledSo(told, await readName(pane, place)))
    const other = !isSure && findOther(told, await readElements(pane, refs), ref)
    requireTurn()
    if (!other) return place
    // Where a page never rests, the agent could do nothing otherwise.
    refs.told.delete(ref)
    throw new Error(
      `Nothing was done: the page has changed, and ${ref} is now ${other}. If you mean that, do it again; else take a new snapshot.`,
    )
  }
  /** Does something to a field, once it is sure to be the one that was looked at. */
  const inRow = async <Result>(
    pane: Pane,
    ref: string,
    requireTurn: () => void,
    act: (place: ElementPlace, row?: string) => Promise<Result>,
  ): Promise<Result> => {
    for (let tries = 1; ; tries++) {
      const row = await readRowFor(pane, ref, tries)
      const place = await findTold(pane, ref, requireTurn)
      try {
        return await act(place, row)
      } catch (error) {
        if (!(error instanceof Error) || error.message !== PAGE_CHANGED) throw error
      }
    }
  }
  /** The elements that have no button in their middle, unless the pointer is there. */
  const ownMiddles = new Set<string>()
  const readLastDialog = () => journal.console.findLast(({ level }) => level === 'dialog')
  /** Fails where the page has stayed for what its user has typed. */
  const leave = async <Result>(work: Promise<Result>): Promise<Result> => {
    const before = readLastDialog()
    await work.catch(() => {})
    const last = readLastDialog()
    if (last !== before && last?.text === KEPT_FOR_USER) throw new Error(KEPT_FOR_USER)
    return work
  }
  const untilText = async (pane: Pane, text: string, limitMs: number) => {
    const end = Date.now() + limitMs
    while (!(await evaluate<boolean>(pane, `document.body.innerText.includes(${JSON.stringify(text)})`))) {
      if (Date.now() > end) throw new Error(`The page did not show "${text}" within ${limitMs / 1000} s.`)
      await sleep(LOOK_MS)
    }
  }

  return {
    navigate: async (typed) => {
      const url = await host.toAddress(typed)
      return leave(goTo(await host.pane, url))
    },
    getAccessibilitySnapshot: () =>
      inPage(async (pane) => {
        const [elements, { currentIndex, entries }, file] = await Promise.all([
          readElements(pane, refs),
          readHistory(pane),
          readDocumentFile(pane),
        ])
        const { url, title } = entries[currentIndex]!
        refs.told = describeTold(elements)
        return { url, title, elements: elements.map(withoutRow), ...(file && { file }) }
      }),
    clickElement: async (ref, { waitFor, timeoutMs = LIMIT_MS } = {}) => {
      await inPage(async (pane, requireTurn) => {
        for (let tries = 1; tries <= MAX_TRIES; tries++) {
          const row = await readRowFor(pane, ref, tries)
          const place = await findTold(pane, ref, requireTurn)
          const middle = await findFreePoint(pane, place)
          const own = await findOwnPart(pane, place)
          if (own?.every((way) => way === 0)) ownMiddles.add(ref)
          const isPressed = await watchPress(pane, place, row, async () => {
            requireTurn()
            await pointAt(pane, middle)
            // Pictures and files often show their buttons only once they are pointed at.
            const [right = 0, down = 0] =
              (ownMiddles.has(ref) && (await findOwnPart(pane, place, { isPointedAt: true }))) || []
            requireTurn()
            await press(pane, { x: middle.x + right, y: middle.y + down })
          })
          if (isPressed) return
          // A menu may have opened over the element once it was pointed at.
          await findClickPoint(pane, place)
        }
        throw new Error(`${NOT_CLICKED}the page moves the element away each time.`)
      })
      if (waitFor) await journal.untilQuiet(timeoutMs)
    },
    clickAtCoordinates: (x, y) =>
      inPage(async (pane, requireTurn) => {
        await pointAt(pane, { x, y })
        requireTurn()
        await press(pane, { x, y })
      }),
    drag: (x1, y1, x2, y2) => inPage((pane) => dragBetween(pane, { x: x1, y: y1 }, { x: x2, y: y2 })),
    fillElement: (ref, value) =>
      inPage(async (pane, requireTurn) => {
        const field = refs.name(refs.find(ref))
        const held = await inRow(pane, ref, requireTurn, (place, row) => fill(pane, place, row, value))
        tellFilled(refs.told, field, held ?? value)
        return held
      }),
    typeText: (text) => inPage((pane) => typeText(pane, text)),
    selectOption: (ref, value) =>
      inPage((pane, requireTurn) =>
        inRow(pane, ref, requireTurn, (place, row) => select(pane, place, row, value)),
      ),
    setClipboard: (text) => inPage(() => host.clipboard.write(text)),
    getClipboard: () => inPage(() => host.clipboard.read()),
    screenshot: (options = {}) => inPage((pane) => capture(pane, refs, options)),
    screenshotRegion: (region) => inPage((pane) => captureRegion(pane, refs, region)),
    getConsoleLogs: ({ limit = 50 } = {}) => inPage(() => Promise.resolve(journal.console.slice(-limit))),
    getNetworkLogs: ({ limit = 50 } = {}) => inPage(() => Promise.resolve(journal.network.slice(-limit))),
    windowResize: (width, height) => host.resize(width, height),
    waitFor: (condition, limitMs = LIMIT_MS) =>
      inPage(
        (pane) =>
          'text' in condition ? untilText(pane, condition.text, limitMs) : journal.untilQuiet(limitMs),
        limitMs + 2000,
      ),
    sendKey: (key) => inPage((pane) => pressKey(pane, key)),
    getDownloads: async ({ wait = false } = {}) => {
      const end = Date.now() + DOWNLOAD_LIMIT_MS
      while (wait && host.downloads().some(({ state }) => state === 'running') && Date.now() < end) {
        await sleep(LOOK_MS)
      }
      return host.downloads()
    },
    uploadFile: async (ref, paths) => {
      const files = await Promise.all(paths.map(host.checkFile))
      // Of a folder, some fields take all that lies in it, keys too.
      await Promise.all(files.map(checkRegularFile))
      await inPage((pane, requireTurn) =>
        inRow(pane, ref, requireTurn, (place, row) => upload(pane, place, row, files)),
      )
    },
    scroll: (direction, pixels) => inPage((pane) => scroll(pane, direction, pixels)),
    goBack: () => inPage((pane) => leave(goInHistory(pane, -1)), LIMIT_MS, { leavesPage: true }),
    goForward: () => inPage((pane) => leave(goInHistory(pane, 1)), LIMIT_MS, { leavesPage: true }),
    evaluate: (expression) =>
      inPage((pane) => {
        pane.noteAct()
        return evaluate(pane, expression, { limitMs: LIMIT_MS - 1000 })
      }),
    detectSecurityChallenge: () => inPage(findSecurityCheck, CHECK_LIMIT_MS),
  }
}
