import type { Pane, Shell } from '../../shell/shell-types'
import { evaluate } from './page/evaluate'

/**
 * The clipboard that the panes share, apart from the user's own. Only a page can reach it, so each look at it takes a
 * short-lived page of ours.
 */
export class PaneClipboard {
  readonly #shell: Pick<Shell, 'openPane'>

  constructor(shell: Pick<Shell, 'openPane'>) {
    this.#shell = shell
  }

  read(): Promise<string> {
    return this.#onOwnPage(async (pane) => {
      await press(pane, 'v', 'paste')
      return evaluate<string>(pane, 'document.activeElement.value')
    })
  }

  write(text: string): Promise<void> {
    return this.#onOwnPage(async (pane) => {
      await evaluate(
        pane,
        `void (document.activeElement.value = ${JSON.stringify(text)}, document.activeElement.select())`,
      )
      await press(pane, 'c', 'copy')
    })
  }

  async #onOwnPage<Result>(work: (pane: Pane) => Promise<Result>): Promise<Result> {
    const pane = await this.#shell.openPane({ allowFile: () => Promise.resolve(false), onPopup: () => {} })
    try {
      await evaluate(pane, `void document.body.appendChild(document.createElement('textarea')).focus()`)
      return await work(pane)
    } finally {
      pane.close()
    }
  }
}

async function press(pane: Pane, key: string, command: string): Promise<void> {
  const code = `Key${key.toUpperCase()}`
  await pane.input({ type: 'rawKeyDown', key, code, commands: [command] })
  await pane.input({ type: 'keyUp', key, code })
}
