/*
 * Renders `Markdown` with and without `isAnswer`: with it a line break inside a paragraph becomes
 * a `<br/>`, without it the newline stays as it is. A `<br>` already written before the newline
 * must not lead to a second one.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { Markdown } from './Markdown'

it('ends the lines of a letter in an answer, and joins those of a file', () => {
  const letter = 'Kind regards\n**Ann Lee**\n5 Mill Road'
  const draw = (isAnswer: boolean) => renderToStaticMarkup(<Markdown isAnswer={isAnswer}>{letter}</Markdown>)
  expect(draw(true)).toContain('Kind regards<br/>\n<strong>Ann Lee</strong><br/>\n5 Mill Road')
  const withTags = renderToStaticMarkup(<Markdown isAnswer>{'Ann Lee<br>\n5 Mill Road'}</Markdown>)
  expect(withTags).toContain('Ann Lee<br/>\n5 Mill Road')
  expect(draw(false)).toContain('Kind regards\n<strong>Ann Lee</strong>\n5 Mill Road')
})
