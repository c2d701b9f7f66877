/** What a window shows, by place. */
export type View = Map<string, string>

/** Where a window shows something else than it should; chats that it doesn't hold are no difference. */
export function compareViews(shown: View, truth: View): string[] {
  const places = new Set([...shown.keys(), ...truth.keys()])
  return [...places].flatMap((place) => {
    const [has = '', should = ''] = [shown.get(place), truth.get(place)]
    const [kind, id] = place.split('/')
    const isHeld = kind !== 'chat' || shown.has(`chat/${id}`)
    if (has === should || !isHeld) return []
    // Long texts differ in a few words.
    let same = 0
    while (same < has.length && has[same] === should[same]) same++
    const cut = (text: string) => text.slice(Math.max(same - 100, 0), same + 300)
    return [`${place}\n    has    ${cut(has)}\n    should ${cut(should)}`]
  })
}
