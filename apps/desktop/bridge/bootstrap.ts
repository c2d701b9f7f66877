/**
 * The script that runs before any other in each page of the app, and gives the page `window.desktopApi`.
 *
 * In the app the shell puts it there, bundled as build/bridge/bootstrap.js, with a link to the main process, which
 * names the servers to connect to. In tests `openAppPage` of tests/browser/app-page.ts injects the same bundle into
 * a plain Chromium and takes the main process's part: it needs only a server's address, its token and a workspace.
 */
import { startPage } from '../shell/page/start-page'
import { openToolbarBridge } from './browser-toolbar'
import { showFirstColours } from './first-colours'
import { openBridge } from './open-bridge'

/** The window of a browser page has nothing of the app but its toolbar. */
const isToolbar = new URLSearchParams(location.search).has('instanceId')

if (window === window.top) showFirstColours()
startPage((link) => (isToolbar ? { browserToolbar: openToolbarBridge(link) } : { ...openBridge(link) }))
