// The compiler's list of what browsers have leaves it out.
declare const documentPictureInPicture: {
  requestWindow(options: { width: number; height: number; disallowReturnToOpener: boolean }): Promise<Window>
}

/** Opens the small window above all others, which looks like this page. The shell must have allowed it. */
export async function createPetWindow(): Promise<Window> {
  const view = await documentPictureInPicture.requestWindow({
    width: 240,
    height: 120,
    disallowReturnToOpener: true,
  })
  view.document.title = 'Orvan Pet'
  for (const sheet of document.querySelectorAll<HTMLElement>('link[rel=stylesheet], style')) {
    const copy = sheet.cloneNode(true) as HTMLElement
    if (sheet instanceof HTMLLinkElement) copy.setAttribute('href', sheet.href)
    view.document.head.append(copy)
  }
  const root = document.documentElement
  const followTheme = () => {
    for (const { name, value } of root.attributes) view.document.documentElement.setAttribute(name, value)
  }
  followTheme()
  const observer = new MutationObserver(followTheme)
  observer.observe(root, { attributes: true })
  view.addEventListener('pagehide', () => observer.disconnect())
  return view
}
