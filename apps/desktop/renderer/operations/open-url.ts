import { DEFAULT_DOCKED_BROWSER_INSTANCE_ID } from '@/atoms/browser-instances'
import type { DesktopApi } from '../../transport/desktop-api'
import { orSayWhyNot } from './say-why-not'

const SCHEME = /^([a-z][a-z\d+.-]*):(\/\/)?/i
const HOST = /^(localhost|\d+(\.\d+){3}|[\w-]+(\.[\w-]+)+)(:\d+)?(\/|$)/i

/** Web pages, and text that the browser takes for a search, open beside the chat; all else belongs to other programs. */
export function opensInBuiltInBrowser(text: string): boolean {
  const [, scheme, separator] = SCHEME.exec(text.trim()) ?? []
  if (separator) return /^https?$/i.test(scheme!)
  return !scheme || HOST.test(text.trim())
}

/** For what belongs to no chat, such as the help: opens in the user's own browser. */
export function openOutside(url: string): void {
  void orSayWhyNot(window.desktopApi.openUrl(url), 'toast.failedToOpenLink')
}

export async function handleOpenUrlInBuiltInBrowser(
  { browserPane }: DesktopApi,
  url: string,
  openExternally: (url: string) => void,
): Promise<void> {
  if (!browserPane || !opensInBuiltInBrowser(url)) return openExternally(url)
  const id = DEFAULT_DOCKED_BROWSER_INSTANCE_ID
  try {
    await browserPane.create({ id, show: true, presentation: 'docked' })
  } catch (error) {
    const what = '[App] Failed to open URL in built-in browser, falling back to default browser:'
    console.error(what, error)
    return openExternally(url)
  }
  try {
    await browserPane.navigate(id, url.trim())
    await browserPane.focus(id)
  } catch (error) {
    console.error('[App] Failed to finish opening URL in built-in browser:', error)
  }
}
