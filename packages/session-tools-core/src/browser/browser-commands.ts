/*
 * Holds the table of browser commands that an agent can write. Each entry joins its help text to a
 * run function, which checks the words, calls the browser and puts the result into a sentence. A
 * wrongly written command throws an error that quotes its usage line, and the batch runner turns
 * that into an answer. The flags on an entry have no effect here: the runner reads them to decide
 * what to check before a command and whether a batch may go on after it.
 */
import type {
  PagePicture,
  PageSnapshot,
  ScreenshotRegion,
  ScrollDirection,
} from '@lumet/shared/protocol/browser-page'
import type { BrowserPaneFns } from './browser-pane-fns'
import {
  describeConsole,
  describeDownloads,
  describeElement,
  describeLifecycle,
  describeNetwork,
  describeSnapshot,
  describeWindow,
  findElements,
  fitSnapshot,
  notePart,
  noteSending,
} from './describe-page'
import { takeOptions, toNumbers, unquote, type BrowserCommandCall } from './parse-command'

/**
 * What a command gives when a sentence is not enough. The runner joins the texts, sends a picture
 * along as an image, and saves a file and tells its path.
 */
export interface BrowserAnswer {
  text: string
  picture?: PagePicture
  /** For the session's folder. */
  file?: PageSnapshot['file']
}

export interface BrowserCommand {
  usage: string
  does: string
  /** Commands after it were meant for the page before. */
  leavesPage?: true
  /** Not while the page wants to see a person. */
  acts?: true
  /**
   * The usage line is handed in, so that a command can quote it in an error without looking itself
   * up in the table. A plain string stands for an answer with text alone.
   */
  run: (browser: BrowserPaneFns, call: BrowserCommandCall, usage: string) => Promise<string | BrowserAnswer>
}

const MAX_FOUND = 60

/**
 * An empty string fails just as an absent one does, so callers can rely on at least one character.
 */
function need(value: string | undefined, usage: string): string {
  if (!value) throw new Error(`Write it as: ${usage}`)
  return value
}

/**
 * Builds the run function for the three commands that differ only in the browser method they call.
 * Without an id, undefined is passed on and the browser settles which window is meant.
 */
const lifecycle =
  (name: 'releaseControl' | 'closeWindow' | 'hideWindow'): BrowserCommand['run'] =>
  async (browser, { args }) =>
    describeLifecycle(await browser[name](args[0]))

export const BROWSER_COMMANDS: Record<string, BrowserCommand> = {
  open: {
    usage: 'open [--foreground]',
    does: 'gets a browser window; with --foreground the user sees it at once',
    run: async (browser, { args }) => {
      // The first list names options that take a value, the second those that are simply on or
      // off. An option in neither list is an error.
      const { isOn } = takeOptions(args, [], ['foreground'])
      const isShown = isOn('foreground')
      const { instanceId } = await browser.openPanel({ background: !isShown })
      return `Browser window ${instanceId} is open${isShown ? ' and shown' : ' in the background'}. Run "release" when you are done.`
    },
  },
  windows: {
    usage: 'windows',
    does: 'lists the browser windows and who uses them',
    // An empty list joins to an empty string, which is why the sentence after || appears.
    run: async (browser) =>
      (await browser.listWindows()).map(describeWindow).join('\n') || 'No browser window is open.',
  },
  focus: {
    usage: 'focus [id]',
    does: 'shows a window and works in it from now on',
    run: async (browser, { args }) => {
      const { instanceId, title, url } = await browser.focusWindow(args[0])
      return `Browser window ${instanceId} is shown: ${title} — ${url}`
    },
  },
  release: {
    usage: 'release [id or all]',
    does: 'gives the window back to the user',
    run: lifecycle('releaseControl'),
  },
  hide: { usage: 'hide [id]', does: 'hides a window and keeps its page', run: lifecycle('hideWindow') },
  close: { usage: 'close [id]', does: 'closes a window for good', run: lifecycle('closeWindow') },
  'window-resize': {
    usage: 'window-resize width height',
    does: 'makes the window as large',
    run: async (browser, { args }, usage) => {
      // toNumbers throws with the usage line when a number is lacking, as for "window-resize 10";
      // the non-null marks below rest on that.
      const [width, height] = toNumbers(args, 2, usage)
      const size = await browser.windowResize({ width: width!, height: height! })
      // Tells the size that the browser reports back, which need not be the one asked for.
      return `The window is ${size.width} × ${size.height} pixels large.`
    },
  },
  navigate: {
    usage: 'navigate address',
    does: 'opens an address, or searches for words',
    leavesPage: true,
    run: async (browser, { rest }, usage) => {
      // Takes the whole rest of the line instead of the first word, so that a search for several
      // words stays in one piece.
      const { url, title } = await browser.navigate(need(unquote(rest), usage))
      return `Opened ${title || 'Untitled'} — ${url}`
    },
  },
  back: {
    usage: 'back',
    does: 'goes to the page before',
    leavesPage: true,
    run: async (browser) => {
      await browser.goBack()
      return 'Went back.'
    },
  },
  forward: {
    usage: 'forward',
    does: 'goes to the page after',
    leavesPage: true,
    run: async (browser) => {
      await browser.goForward()
      return 'Went forward.'
    },
  },
  scroll: {
    usage: 'scroll up|down|left|right [pixels]',
    does: 'scrolls the page',
    run: async (browser, { args: [direction, pixels] }, usage) => {
      // Without a number the distance stays undefined, which leaves it to the browser.
      const distance = pixels === undefined ? undefined : toNumbers([pixels], 1, usage)[0]
      await browser.scroll(need(direction, usage) as ScrollDirection, distance)
      return `Scrolled ${direction}.`
    },
  },
  wait: {
    usage: 'wait network-idle [milliseconds]',
    does: 'waits until the page has loaded what it wants',
    run: async (browser, { args: [state, limit] }, usage) => {
      if (state !== 'network-idle') throw new Error(`Write it as: ${usage}`)
      await browser.waitFor({ state }, limit === undefined ? undefined : toNumbers([limit], 1, usage)[0])
      return 'The network is idle.'
    },
  },
  snapshot: {
    usage: 'snapshot',
    does: 'lists what the page holds, each element with its reference',
    run: async (browser) => {
      // Set from inside the callback, because the choice of elements happens while the browser
      // takes the snapshot. If 500 elements are offered and 180 fit, left becomes 320 and the
      // description can say that some were left out. It stays 0 if the callback is not called.
      let left = 0
      const page = await browser.snapshot((elements) => {
        const fitting = fitSnapshot(elements)
        left = elements.length - fitting.length
        return fitting
      })
      return { text: describeSnapshot(page, left), file: page.file }
    },
  },
  find: {
    usage: 'find words',
    does: 'lists the elements that fit all the words',
    run: async (browser, { args }, usage) => {
      // Without this check, a bare "find" would go on to search with no words at all.
      need(args[0], usage)
      let left = 0
      const page = await browser.snapshot((elements, readRow) => {
        const found = findElements(elements, args)
        // 75 matches leave 15 unlisted; with 60 or fewer the maximum keeps the number at 0 instead
        // of below it.
        left = Math.max(found.length - MAX_FOUND, 0)
        // Cutting the list before the map means that readRow is called for listed elements only.
        // Depth 0 takes away the indentation, which would mean nothing without the parents around
        // an element.
        return found.slice(0, MAX_FOUND).map((element) => ({ ...element, depth: 0, row: readRow(element) }))
      })
      // A page that is a document has no elements to search, so its file is handed on for the
      // runner to save, instead of saying that nothing fits.
      if (page.file) return { text: describeSnapshot(page), file: page.file }
      const lines = page.elements.map(describeElement)
      if (left > 0) lines.push(`… and ${left} more.`)
      if (lines.length === 0) lines.push(`Nothing on the page fits "${args.join(' ')}".`)
      return [...lines, ...notePart(page)].join('\n')
    },
  },
  screenshot: {
    usage: 'screenshot [--annotated]',
    does: 'takes a picture of what the window shows, with the references over the elements if wanted',
    run: async (browser, { args }) => {
      const picture = await browser.screenshot({
        annotated: takeOptions(args, [], ['annotated']).isOn('annotated'),
      })
      // Labels may be absent, in which case the answer has no element lines. Depth 0 lists them
      // without indentation.
      const labels = (picture.labels ?? []).map((element) => describeElement({ ...element, depth: 0 }))
      return { text: ['The page as it looks now.', ...labels, ...noteSending(picture)].join('\n'), picture }
    },
  },
  'screenshot-region': {
    usage:
      'screenshot-region x y width height | --ref reference [--padding pixels] | --selector css [--padding pixels]',
    does: 'takes a picture of a part',
    // readRegion runs before the browser is called, so wrong arguments fail without a picture
    // being taken.
    run: async (browser, { args }, usage) => ({
      text: 'The part of the page as it looks now.',
      picture: await browser.screenshotRegion(readRegion(args, usage)),
    }),
  },
  console: {
    usage: 'console',
    does: 'lists what the page has written to its console',
    run: async (browser) => describeConsole(await browser.getConsoleLogs()),
  },
  network: {
    usage: 'network',
    does: 'lists what the page has asked of the network',
    run: async (browser) => describeNetwork(await browser.getNetworkLogs()),
  },
  click: {
    usage: 'click reference',
    does: 'clicks an element',
    leavesPage: true,
    acts: true,
    run: async (browser, { args: [ref] }, usage) => {
      await browser.click(need(ref, usage))
      return `Clicked ${ref}.`
    },
  },
  'click-at': {
    usage: 'click-at x y',
    does: 'clicks a place in the window',
    leavesPage: true,
    acts: true,
    run: async (browser, { args }, usage) => {
      const [x, y] = toNumbers(args, 2, usage)
      await browser.clickAt(x!, y!)
      return `Clicked at ${x}, ${y}.`
    },
  },
  drag: {
    usage: 'drag x1 y1 x2 y2',
    does: 'drags from one place to another',
    acts: true,
    run: async (browser, { args }, usage) => {
      const [x1, y1, x2, y2] = toNumbers(args, 4, usage)
      await browser.drag(x1!, y1!, x2!, y2!)
      return `Dragged from ${x1}, ${y1} to ${x2}, ${y2}.`
    },
  },
  fill: {
    usage: 'fill reference text',
    does: 'replaces the text of a field',
    acts: true,
    // The second tail is the text after the reference with its spacing and inner quotes kept,
    // which joining args would lose. With no text given it is empty, and the field is filled with
    // nothing.
    run: async (browser, { args: [ref], tails: [, text = ''] }, usage) => {
      // An undefined result means that there is nothing to report; otherwise the page has changed
      // the text, and the agent is told what the field holds now.
      const held = await browser.fill(need(ref, usage), text)
      return held === undefined ? `Filled ${ref}.` : `Filled ${ref}, but it holds "${held}" now.`
    },
  },
  type: {
    usage: 'type text',
    does: 'types where the cursor is',
    acts: true,
    // The first tail is the text after the verb, kept as written.
    run: async (browser, { tails: [text] }, usage) => {
      await browser.type(need(text, usage))
      return 'Typed.'
    },
  },
  key: {
    usage: 'key name',
    does: 'presses a key, such as Enter or Control+A',
    acts: true,
    run: async (browser, { args: [key] }, usage) => {
      await browser.sendKey(need(key, usage))
      return `Pressed ${key}.`
    },
  },
  select: {
    usage: 'select reference value [--assert-text text] [--timeout milliseconds]',
    does: 'chooses from a list, and waits for a text if wanted',
    acts: true,
    run: async (browser, { args }, usage) => {
      const { plain, options } = takeOptions(args, ['assert-text', 'timeout'])
      const [ref, ...words] = plain
      const chosen = await browser.select(need(ref, usage), need(words.join(' '), usage))
      const text = options['assert-text']
      const limit = options.timeout === undefined ? undefined : toNumbers([options.timeout], 1, usage)[0]
      // The timeout counts only together with a text to wait for; alone it is parsed and then has
      // no effect.
      if (text) await browser.waitFor({ text }, limit)
      return `Chose "${chosen}" in ${ref}${text ? `; the page shows "${text}"` : ''}.`
    },
  },
  upload: {
    usage: 'upload reference paths',
    does: 'gives files of this machine to a file field; the user is asked first',
    acts: true,
    run: async (browser, { args: [ref, ...paths] }, usage) => {
      // Checking the first path covers the reference as well, since a path can only come after
      // one. That is what allows ref! below.
      need(paths[0], usage)
      await browser.upload(ref!, paths)
      return `Gave ${paths.length} file(s) to ${ref}.`
    },
  },
  evaluate: {
    usage: 'evaluate code',
    does: 'runs a script in the page and gives its value',
    acts: true,
    run: async (browser, { rest }, usage) => {
      // The code is taken from the unsplit line, since cutting it into words would change its
      // spacing and quotes.
      const value = await browser.evaluate(need(rest, usage))
      // JSON.stringify gives undefined, not a string, for an undefined value, so that case gets
      // its own word.
      return value === undefined ? 'undefined' : JSON.stringify(value, null, 2)
    },
  },
  'set-clipboard': {
    usage: 'set-clipboard text',
    does: 'puts a text on the browser’s own clipboard',
    // Without a text the clipboard is set to an empty string, which amounts to clearing it.
    run: async (browser, { tails: [text = ''] }) => {
      await browser.setClipboard(text)
      return 'The text is on the clipboard.'
    },
  },
  'get-clipboard': {
    usage: 'get-clipboard',
    does: 'reads the browser’s own clipboard',
    run: async (browser) => (await browser.getClipboard()) || 'The clipboard is empty.',
  },
  paste: {
    usage: 'paste [text]',
    does: 'pastes a text, or what is on the clipboard, where the cursor is',
    acts: true,
    run: async (browser, { tails: [text] }) => {
      // The text goes through the clipboard and replaces what was there, so it has to be set
      // before the key is pressed. Without a text the clipboard is left as it is and its present
      // content is pasted.
      if (text !== undefined) await browser.setClipboard(text)
      await browser.sendKey('Control+V')
      return 'Pasted.'
    },
  },
  downloads: {
    usage: 'downloads [wait]',
    does: 'lists the files that the page has sent, once they are there if wanted',
    // Any word other than "wait", or none, lists the downloads without waiting.
    run: async (browser, { args: [wait] }) =>
      describeDownloads(await browser.getDownloads({ wait: wait === 'wait' })),
  },
}

/**
 * Three ways to name a part, tried in a fixed order: a reference wins over a selector, and either
 * wins over coordinates. Padding is 0 unless given and applies to the first two only. "0 0 400
 * 300" becomes x 0, y 0, width 400, height 300, and fewer numbers fail with the usage line.
 */
function readRegion(args: string[], usage: string): ScreenshotRegion {
  const { plain, options } = takeOptions(args, ['ref', 'selector', 'padding'])
  const padding = options.padding === undefined ? 0 : toNumbers([options.padding], 1, usage)[0]!
  if (options.ref) return { ref: options.ref, padding }
  if (options.selector) return { selector: options.selector, padding }
  const [x, y, width, height] = toNumbers(plain, 4, usage)
  return { x: x!, y: y!, width: width!, height: height! }
}

/**
 * Built from the table, so a new entry shows up in the help by itself. The line for --help is
 * added by hand, because the runner answers it without an entry in the table.
 */
export function describeCommands(): string {
  const lines = Object.values(BROWSER_COMMANDS).map(({ usage, does }) => `${usage}\n    ${does}`)
  return [
    ...lines,
    '--help\n    lists the commands',
    'Several commands go apart by semicolons. A batch stops after one that may lead to another page.',
  ].join('\n')
}
