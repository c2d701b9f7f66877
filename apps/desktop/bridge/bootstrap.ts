// Runs before any script of a page: what is returned here becomes properties of the page's window.
import { startPage } from '../shell/page/start-page'

startPage((link) => ({ desktopApi: { getFilePath: link.getFilePath } }))
