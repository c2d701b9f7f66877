import { asSearched, LEFT_OUT } from './plain-signs'

export interface TextPlace {
  start: number
  end: number
}

/** Every place of a text where a search finds what somebody typed. */
export function findPlaces(text: string, typed: string): TextPlace[] {
  const [inText, wanted] = [asSearched(text), asSearched(typed)]
  if (!wanted) return []
  const places: TextPlace[] = []
  const isAsLong = inText.length === text.length && text.search(LEFT_OUT) < 0
  const placeOf = isAsLong ? (at: number) => at : mapPlaces(text)
  for (let at = inText.indexOf(wanted); at >= 0; at = inText.indexOf(wanted, at + wanted.length)) {
    const [start, end] = [placeOf(at), placeOf(at + wanted.length)]
    if (start !== undefined && end !== undefined) places.push({ start, end })
  }
  return places
}

/** From the searched form of a text to the text itself. There is no place within a letter such as "ß". */
function mapPlaces(text: string): (at: number) => number | undefined {
  const places: number[] = []
  let [at, place] = [0, 0]
  for (const character of text) {
    places[at] = place
    at += asSearched(character).length
    place += character.length
  }
  places[at] = place
  return (searched) => places[searched]
}
