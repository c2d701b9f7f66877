/** For the page itself: shows another state of it as frameworks do, and notes what takes the agent's input. */
export const SHOW_PAGE = `{
  globalThis.hits = []
  const note = ({ target }) => {
    const control = target.closest('[data-hit]')
    if (control) hits.push(control.dataset.hit)
  }
  document.onclick = note
  document.oninput = note
  const parse = (html) => Object.assign(document.createElement('body'), { innerHTML: html })
  const isControl = (node) => node.matches('button, input') || node.querySelector('button, input')
  const turnInto = (old, next, renewsTexts) => {
    if (old.nodeName !== next.nodeName) return old.replaceWith(next)
    if (old.nodeType !== Node.ELEMENT_NODE) {
      if (old.data !== next.data) old.data = next.data
      return
    }
    if (renewsTexts && !isControl(next)) return old.replaceWith(next)
    for (const { name, value } of next.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value)
    if (next.value !== undefined) old.value = next.value
    const findKeyed = ({ dataset }) => dataset?.key && [...old.children].find((each) => each.dataset.key === dataset.key)
    const wanted = [...next.childNodes]
    for (const [i, child] of wanted.entries()) {
      const there = old.childNodes[i]
      const same = child.dataset?.key ? findKeyed(child) : there
      if (!same) old.insertBefore(child, there ?? null)
      else {
        if (same !== there) old.insertBefore(same, there)
        turnInto(same, child, renewsTexts)
      }
    }
    while (old.childNodes.length > wanted.length) old.lastChild.remove()
  }
  globalThis.show = (html, renewsTexts) => turnInto(document.body, parse(html), renewsTexts)
}`
