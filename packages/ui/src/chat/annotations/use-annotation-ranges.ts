/*
 * Keeps the browser's highlights in step with a list of annotations and the text under a root
 * element. Each painting reads the text anew, looks up every passage in it, turns those found into
 * ranges and replaces the ranges painted before; a passage that isn't found is left out. Changes
 * to the DOM lead to another painting in a coming frame.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { useEffect, useRef, type RefObject } from 'react'
import { findPassage } from './annotation-anchors'
import { rangeOf, readElementText } from './element-text'
import { noteOf } from './follow-ups'
import { paintRanges } from './paint-ranges'

/** Marks the annotated passages, also after parts of the text were drawn anew. Gives back where they stand now. */
export function useAnnotationRanges(
  root: RefObject<HTMLElement | null>,
  annotations: readonly AnnotationV1[],
): RefObject<ReadonlyMap<string, Range>> {
  // A ref, so a new painting doesn't render the component again. Readers should look into it when
  // they need a range and not keep the map.
  const ranges = useRef<ReadonlyMap<string, Range>>(new Map())
  useEffect(() => {
    const element = root.current
    if (!element || annotations.length === 0) return
    let stopPainting = () => {}
    const paint = () => {
      // The ranges painted before must go first, or they would stay in the shared highlights
      // beside the new ones.
      stopPainting()
      const content = readElementText(element)
      const found = annotations.flatMap((annotation) => {
        const passage = findPassage(content.text, annotation.target.selectors, content.rows)
        const range = passage && rangeOf(content, passage.start, passage.end)
        return range ? [{ annotation, range }] : []
      })
      ranges.current = new Map(found.map(({ annotation, range }) => [annotation.id, range]))
      const withNote = found.filter(({ annotation }) => noteOf(annotation) !== '')
      const without = found.filter((each) => !withNote.includes(each))
      const stops = [
        paintRanges(
          'annotation-note',
          withNote.map(({ range }) => range),
        ),
        paintRanges(
          'annotation',
          without.map(({ range }) => range),
        ),
      ]
      stopPainting = () => stops.forEach((stop) => stop())
    }
    paint()
    let frame = 0
    const observer = new MutationObserver(() => {
      // However many changes come before the next frame, they lead to one painting.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(paint)
    })
    observer.observe(element, { childList: true, characterData: true, subtree: true })
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
      stopPainting()
      ranges.current = new Map()
    }
  }, [root, annotations])
  return ranges
}
