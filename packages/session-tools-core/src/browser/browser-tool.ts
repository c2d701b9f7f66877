/*
 * Offers the browser to an agent as a single tool. A command line is parsed into calls that run
 * one after another, and their answers are joined into one text with the pictures beside it. All
 * calls go through a wrapper that refuses to touch the browser once the user has stopped the
 * agent. Around a command that acts, the runner compares the console and the windows before and
 * after, so that side effects are reported. A batch ends early at an error, after a command that
 * may leave the page, or when the page is handed to the user.
 */
import { detectExtensionFromMagic } from '@lumet/shared/tool-results/binary-content'
import { saveOnce } from '@lumet/shared/tool-results/result-files'
import { join } from 'node:path'
import * as z from 'zod'
import {
  plainErrorResponse,
  sessionTool,
  successResponse,
  type SessionToolContext,
  type SessionToolResult,
} from '../session-tool'
import { BROWSER_COMMANDS, describeCommands, type BrowserAnswer } from './browser-commands'
import type { BrowserPaneFns } from './browser-pane-fns'
import { describeWindow } from './describe-page'
import { parseCommands, type BrowserCommandCall } from './parse-command'

export const browserTool = sessionTool({
  name: 'browser_tool',
  description: `Drive the built-in browser, in a window that the user can watch. One command line does everything; several commands go apart by semicolons, and a batch stops after one that may lead to another page (click, navigate, back, forward). Look and act in separate calls: behind its own snapshot or find, a batch acts on no element. Give a list of texts when an argument itself holds semicolons, tabs or line breaks.

Examples:
- "--help" lists all commands
- "open" gets a window, "navigate https://example.com" opens a page
- "snapshot" lists the elements with their references, "find save button" only those that fit
- "click @e12", "click-at 350 200", "fill @e5 some text", "type more text", "key Enter"
- "select @e3 optionValue --assert-text Saved --timeout 5000"
- "set-clipboard text", "get-clipboard", "paste text"
- "scroll down 800", "wait network-idle", "evaluate document.title", "console", "network", "downloads wait"
- "screenshot --annotated", "screenshot-region 0 0 400 300", "screenshot-region --ref @e12 --padding 8", "screenshot-region --selector main"
- "window-resize 1280 800", "windows", "focus", "hide", "close"
- "release" gives the window back to the user when you are done`,
  inputSchema: z.object({
    command: z
      .union([z.string(), z.array(z.string())])
      .describe('A command line, or a list of texts, which keeps semicolons and whitespace inside arguments'),
  }),
  failure: 'browser_tool failed',
  async handler({ callbacks, sessionId, sessionPath, signal }, { command }) {
    const { browserPaneFns: browser } = callbacks
    if (!browser) {
      return plainErrorResponse(
        'Browser window controls are not available. This tool requires the desktop app.',
      )
    }
    const calls = parseCommands(command)
    if (calls.length === 0) return plainErrorResponse('The command is empty. Try "--help".')
    return runBatch(untilStopped(browser, signal), calls, { sessionId, sessionPath })
  },
})

/** Once the user has stopped the agent, its page is theirs: no further command of a batch touches it. */
function untilStopped(browser: BrowserPaneFns, signal?: AbortSignal): BrowserPaneFns {
  // Copies the methods into a new object, each behind a check of the signal. Only own enumerable
  // properties are copied, and they are called without their object, so the methods must not
  // depend on "this". Being async, the wrapper turns an abort into a rejected promise.
  const entries = Object.entries(browser).map(([name, work]: [string, (...args: never[]) => unknown]) => [
    name,
    async (...args: never[]) => {
      // Checked at the start of each call: one that is already under way is not interrupted.
      signal?.throwIfAborted()
      return work(...args)
    },
  ])
  return Object.fromEntries(entries) as BrowserPaneFns
}

/** They tell the agent anew what elements are, or what lies at a place. */
const LOOKS = [
  { look: /^(snapshot|find|screenshot --annotated)\b/, act: /^(click|fill|select|upload)$/ },
  { look: /^screenshot\b/, act: /^(click-at|drag)$/ },
]
const UNREAD = 'Nothing was done: read first what the page shows now.'

async function runBatch(
  browser: BrowserPaneFns,
  calls: BrowserCommandCall[],
  { sessionId, sessionPath }: Pick<SessionToolContext, 'sessionId' | 'sessionPath'>,
): Promise<SessionToolResult> {
  const answers: BrowserAnswer[] = []
  let problem: string | undefined
  for (const [index, call] of calls.entries()) {
    const command = BROWSER_COMMANDS[call.verb]
    try {
      const { look } = LOOKS.find(({ act }) => act.test(call.verb)) ?? {}
      if (calls.slice(0, index).some(({ verb, rest }) => look?.test(`${verb} ${rest}`)))
        throw new Error(UNREAD)
      // Asked before the action, so that a page showing such a check gets no click or text from
      // the agent.
      const check = command?.acts && (await leaveCheckToUser(browser))
      if (check) {
        answers.push({ text: check })
        break
      }
      // To go to another address asks nothing of the page, which may hang.
      const before = command?.acts ? await readNews(browser) : []
      // Taken before the command as the measure for new windows; commands that do not act skip the
      // comparison.
      const windows = command?.acts ? await browser.listWindows() : []
      const answer = await runCommand(browser, call)
      answers.push(typeof answer === 'string' ? { text: answer } : answer)
      if (typeof answer !== 'string' && answer.file)
        answers.push({ text: saveFile(answer.file, sessionPath) })
      // Drops as many entries as there were before, so with 3 before and 4 after only the last is
      // left. This relies on the list growing at its end.
      const news = command?.acts ? (await readNews(browser)).slice(before.length) : []
      if (news.length > 0) answers.push({ text: [PAGE_NEWS, ...news].join('\n') })
      // A window counts as opened by the command if it belongs to this session and its id was not
      // listed before. Windows of other sessions may appear at the same time and are left out.
      const opened = (command?.acts ? await browser.listWindows() : []).filter(
        ({ id, ownerSessionId }) => ownerSessionId === sessionId && !windows.some((each) => each.id === id),
      )
      if (opened.length > 0) answers.push({ text: [WINDOW_OPENED, ...opened.map(describeWindow)].join('\n') })
      // The only way on to the next command. Errors and commands that may leave the page go on
      // below and end at the break.
      if (!command?.leavesPage) continue
      // The page that has just been reached may itself ask for a person, so it is checked before
      // the agent gets its answer.
      const found = await leaveCheckToUser(browser)
      if (found) answers.push({ text: found })
    } catch (error) {
      problem = `Error: ${(error as Error).message}`
      answers.push({ text: problem })
    }
    // For the first of three commands this is 3 - 0 - 1 = 2; after the last it is 0 and no note is
    // added.
    const left = calls.length - index - 1
    if (left > 0)
      answers.push({ text: `${left} command(s) after "${call.verb}" did not run. Look at the page first.` })
    break
  }
  const images = answers.flatMap(({ picture }) =>
    picture ? { type: 'image' as const, data: picture.data, mimeType: picture.mimeType } : [],
  )
  const content = answers.map(({ text }) => text).join('\n\n')
  // An error does not discard what came before it: earlier answers and pictures are still sent,
  // together with the error mark.
  return problem === undefined
    ? { ...successResponse(content), ...(images.length > 0 && { images }) }
    : { content, ...(images.length > 0 && { images }), isError: true }
}

/**
 * Saves the document in the session's downloads folder and tells the agent the path. The ending
 * comes from the bytes themselves, not from the type that came with the file.
 */
function saveFile({ data }: NonNullable<BrowserAnswer['file']>, sessionPath: string): string {
  const bytes = Buffer.from(data, 'base64')
  const folder = join(sessionPath, 'downloads')
  const { path } = saveOnce(folder, 'page', bytes, detectExtensionFromMagic(bytes))
  return `This page is a document. To read what stands in it, read its file: ${path}`
}

const WINDOW_OPENED = 'The page has opened another window. To work there, run "focus" with its id:'
const PAGE_NEWS = 'The page has done this, which no user saw:'

/** What the page said or asked while an agent was at work, and how it was answered, and what became of a text in a field. */
async function readNews(browser: BrowserPaneFns): Promise<string[]> {
  // The full list is needed because the caller compares lengths. With a limit of 50, a full list
  // would have 50 entries before and after, and a new dialog would go unnoticed.
  const entries = await browser.getConsoleLogs({ limit: Infinity })
  return entries.flatMap(({ level, text }) => (/^(dialog|field)$/.test(level) ? text : []))
}

async function runCommand(
  browser: BrowserPaneFns,
  call: BrowserCommandCall,
): Promise<string | BrowserAnswer> {
  // Answered before the table is searched, as help has no entry there, and without a call to the
  // browser.
  if (['--help', '-h', 'help'].includes(call.verb)) return describeCommands()
  // The own-property check keeps names that every object inherits, such as "toString", from
  // passing as commands.
  const command = Object.hasOwn(BROWSER_COMMANDS, call.verb) ? BROWSER_COMMANDS[call.verb] : undefined
  if (!command) {
    throw new Error(
      `There is no command "${call.verb}". Try "--help". What holds semicolons is given in a list: ["evaluate", "a; b"].`,
    )
  }
  return command.run(browser, call, command.usage)
}

/** A page that wants to see a person gets the user: they see it, and their clicks reach it. */
async function leaveCheckToUser(browser: BrowserPaneFns): Promise<string | undefined> {
  // A failed detection counts as no check, so a page that does not answer cannot hold up the
  // command. A stop by the user is swallowed here too, but the next call to the browser throws
  // again.
  const { detected, provider } = await browser
    .detectChallenge()
    .catch(() => ({ detected: false, provider: '' }))
  if (!detected) return undefined
  // The window is opened before it is released, so that the user has the page in view when control
  // passes to them.
  await browser.openPanel()
  await browser.releaseControl()
  return `The page wants to make sure that a person uses it (${provider}). This is left to the user, who sees the page now. Ask them to do it and to tell you when it is done.`
}
