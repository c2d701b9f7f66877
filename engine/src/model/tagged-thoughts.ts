const OPEN = '<think>'
const CLOSE = '</think>'

export interface TaggedThoughts {
  take(text: string): void
  /** Nothing more comes: what might have become a tag is text. */
  end(): void
}

/** Some models write their reasoning into the answer, between tags at its start. This tells the two apart as they stream in. */
export function readTaggedThoughts(onText: (text: string, isThought: boolean) => void): TaggedThoughts {
  let place: 'start' | 'thoughts' | 'answer' = 'start'
  let held = ''

  function give(length: number, isThought: boolean) {
    if (length > 0) onText(held.slice(0, length), isThought)
    held = held.slice(Math.max(length, 0))
  }

  function read(isEnd: boolean) {
    if (place === 'start') {
      const begun = held.trimStart()
      if (!isEnd && begun.length < OPEN.length && OPEN.startsWith(begun)) return
      const hasTag = begun.startsWith(OPEN)
      if (hasTag) held = begun.slice(OPEN.length)
      place = hasTag ? 'thoughts' : 'answer'
    }
    if (place === 'thoughts') {
      const close = held.indexOf(CLOSE)
      if (close < 0) return give(isEnd ? held.length : held.length - CLOSE.length + 1, true)
      give(close, true)
      held = held.slice(CLOSE.length)
      place = 'answer'
    }
    give(held.length, false)
  }

  return {
    take(text) {
      held += text
      read(false)
    },
    end: () => read(true),
  }
}
