/**
 * The whole app on a screen in memory, as built: real windows, the server, the engine and a scripted model. The main
 * process runs inside the test itself, so that a test can ask a window's page and press the screen's own keys.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import { startDesktopApp } from '../apps/desktop/main/desktop-app'
import type { BrowserWindow } from '../apps/desktop/shell/browser-window'
import { createShell } from '../apps/desktop/shell/create-shell'
import type { Shell, Win } from '../apps/desktop/shell/shell-types'
import { ROOT } from '../scripts/setup.mjs'
import { startDisplay } from './display'
import { buildEngineProgram, writeEngineSettings } from './engine-program'
import {
  startModelEndpoint,
  type ModelEndpoint,
  type ModelEndpointOptions,
} from './model-endpoint/model-endpoint'

export interface WholeApp {
  shell: Shell
  model: ModelEndpoint
  /** Waits until the window's page has it; an expression that fails counts as not yet. */
  until: (window: Win, expression: string) => Promise<void>
  evaluate: <Result = unknown>(window: Win, expression: string) => Promise<Result>
  /** Presses the middle of the element, with the real mouse. */
  click: (window: Win, selector: string, offset?: { x: number; y: number }) => Promise<void>
  press: (...keys: string[]) => void
  type: (text: string) => void
  /** For a look at what a test sees. */
  takePicture: (window: Win, file: string) => Promise<void>
  end: () => Promise<void>
}

export async function startWholeApp(options: ModelEndpointOptions = {}): Promise<WholeApp> {
  const [display, model, engine] = await Promise.all([
    startDisplay(),
    startModelEndpoint(options),
    buildEngineProgram(),
  ])
  writeEngineSettings(model.url)
  Object.assign(process.env, { DISPLAY: display.name, ORVAN_CODE_CLI: engine.cliPath })
  const build = join(ROOT, 'build')
  const shell = createShell({
    name: 'Whole app',
    id: 'whole-app',
    version: '1.0.0',
    appPath: ROOT,
    resourcesPath: join(build, 'resources'),
    iconFile: join(ROOT, 'resources/brands/orvan-code/icon.png'),
    pagesFolder: join(build, 'pages'),
    pageScript: join(build, 'bridge/bootstrap.js'),
    folder: join(homedir(), 'shell'),
  })
  const ended = new Promise<void>((resolve) => {
    vi.spyOn(process, 'exit').mockImplementation((() => resolve()) as never)
  })
  await startDesktopApp(shell, build)

  const send = <Result>(window: Win, method: string, params: object) => {
    const { target } = window as BrowserWindow
    return target.debugger.send<Result>(method, params, target.session)
  }
  const evaluate = async <Result>(window: Win, expression: string): Promise<Result> => {
    const { result, exceptionDetails } = await send<{
      result: { value: Result }
      exceptionDetails?: { exception?: { description?: string }; text: string }
    }>(window, 'Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true, userGesture: true })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }
  const xdotool = (...args: string[]) => execFileSync('xdotool', args)
  return {
    shell,
    model,
    evaluate,
    until: async (window, expression) => {
      const wait = async () => {
        if (!(await evaluate(window, expression))) throw new Error(`Not yet: ${expression}`)
      }
      await vi.waitFor(wait, { timeout: 60_000, interval: 100 })
    },
    click: async (window, selector, offset) => {
      // Another window may lie over it.
      window.focus()
      await evaluate(window, 'new Promise((resolve) => setTimeout(resolve, 200))')
      const find = `(({ x, y, width, height }) => [screenX + outerWidth - innerWidth + x, screenY + outerHeight - innerHeight + y, width, height])
        (document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect())`
      const [x, y, width, height] = await evaluate<[number, number, number, number]>(window, find)
      const place = offset ?? { x: width / 2, y: height / 2 }
      xdotool('mousemove', String(Math.round(x + place.x)), String(Math.round(y + place.y)), 'click', '1')
    },
    press: (...keys) => void xdotool('key', ...keys),
    type: (text) => void xdotool('type', '--delay', '30', text),
    takePicture: async (window, file) => {
      const { data } = await send<{ data: string }>(window, 'Page.captureScreenshot', {})
      writeFileSync(file, Buffer.from(data, 'base64'))
    },
    end: async () => {
      const [window] = shell.windows()
      if (window) evaluate(window, 'desktopApi.menuQuit()').catch(() => {})
      else shell.quit()
      await ended
      await model.close()
      display.stop()
    },
  }
}
