import { dismissibleLayers } from '@lumet/ui/lib/window-layers'

const OVERLAYS = [
  '[role="dialog"]',
  '[role="alertdialog"]',
  ...['dialog', 'drawer', 'dropdown-menu', 'context-menu', 'popover', 'select'].map(
    (control) => `[data-slot="${control}-content"]`,
  ),
  // The menus that open at the composer's caret.
  '[data-inline-menu]',
  '[data-la-island-dialog="true"][data-state="open"]',
].join()

/** Something lies over the page that takes Escape before the page does. */
export function hasOpenOverlay(): boolean {
  return dismissibleLayers.hasOpenLayers() || document.querySelector(OVERLAYS) !== null
}

/** Whether this part of the document was one, or held one. */
export const holdsOverlay = (node: Node): boolean =>
  node instanceof Element && (node.matches(OVERLAYS) || node.querySelector(OVERLAYS) !== null)
