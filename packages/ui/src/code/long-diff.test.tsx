/*
 * Renders a 400-line diff to static markup in both layouts and checks that each line of both sides
 * is in its text.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { HighlightedDiffViewer } from './HighlightedDiffViewer'

it.each(['unified', 'split'] as const)('holds all lines of a long %s diff, to be copied', (layout) => {
  const write = (word: string) => Array.from({ length: 400 }, (_, i) => `${word} ${i};`).join('\n')
  const drawn = renderToStaticMarkup(
    <HighlightedDiffViewer original={write('old')} modified={write('new')} layout={layout} />,
  )
  // Tags go first, as markup inside a line would break the match.
  const text = drawn.replaceAll(/<[^>]*>/g, '')
  for (const word of ['old', 'new']) expect(text.match(new RegExp(`${word} \\d+;`, 'g'))).toHaveLength(400)
})
