import type { Element } from '@xmldom/xmldom'
import { elementsOf } from './drawn-text'

const UNITS_PER_CM = 360_000

function readPair(
  shape: Element,
  name: string,
  [first, second]: [string, string],
): [number, number] | undefined {
  const [pair] = elementsOf(elementsOf(shape, 'a:xfrm')[0], name)
  return pair && [Number(pair.getAttribute(first)), Number(pair.getAttribute(second))]
}

/** Where a shape begins on its slide, in centimetres from the left and from the top. */
export function findPlace(shape: Element): string | undefined {
  let place = readPair(shape, 'a:off', ['x', 'y'])
  // Within a group, places are counted from the group's own edge, and in its own measure.
  for (
    let group = shape.parentNode as Element;
    group.tagName === 'p:grpSp';
    group = group.parentNode as Element
  ) {
    const [from, to] = [readPair(group, 'a:chOff', ['x', 'y']), readPair(group, 'a:off', ['x', 'y'])]
    const [inner, outer] = [readPair(group, 'a:chExt', ['cx', 'cy']), readPair(group, 'a:ext', ['cx', 'cy'])]
    if (!from || !to || !inner || !outer) continue
    place = place?.map((at, i) => to[i]! + ((at - from[i]!) * outer[i]!) / (inner[i]! || 1)) as typeof place
  }
  return place?.map((at) => (at / UNITS_PER_CM).toFixed(1)).join(', ')
}
