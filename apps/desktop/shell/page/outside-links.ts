/** Hands every address that does not belong into this window to the main process. */
export function catchOutsideLinks(onLink: (url: string) => void): void {
  const tell = (address: string) => {
    if (URL.canParse(address, location.href)) onLink(new URL(address, location.href).href)
  }
  const open = (url?: string | URL) => {
    if (url) tell(String(url))
    // Callers get null, as when a browser blocks a popup.
    return null
  }
  Object.defineProperty(window, 'open', { value: open, configurable: false, writable: false })

  const onClick = (event: MouseEvent) => {
    // The click may land on something inside the link, so the whole path is searched.
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href)
    if (event.defaultPrevented || !(link instanceof HTMLAnchorElement) || link.hasAttribute('download'))
      return
    const wantsWindow =
      event.button === 1 ||
      event.ctrlKey ||
      event.metaKey ||
      event.shiftKey ||
      !['', '_self'].includes(link.target)
    // Without the final slash, an origin ending in port 2000 would also match port 20001.
    if (!wantsWindow && link.href.startsWith(`${location.origin}/`)) return
    event.preventDefault()
    tell(link.href)
  }
  addEventListener('click', onClick)
  // Browsers report a middle click as auxclick, not as click.
  addEventListener('auxclick', onClick)
}
