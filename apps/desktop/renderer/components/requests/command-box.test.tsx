/*
 * Renders CommandBox to static markup and checks that each right-to-left name gets a `bdi` of its
 * own, with its quotes or escaped space inside.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { CommandBox } from './CommandBox'

test('what is copied stands before its target, also with Arabic and Hebrew names', () => {
  const draw = (text: string) =>
    renderToStaticMarkup(<CommandBox>{text}</CommandBox>).replace(/<\/?pre.*?>/g, '')
  expect(draw(`cp 'فواتير 2026' 'فواتير 2027'`)).toContain(
    '<bdi>&#x27;فواتير 2026&#x27;</bdi> <bdi>&#x27;فواتير 2027&#x27;</bdi>',
  )
  expect(draw('mv ישן חדש\\ 2')).toContain('<bdi>ישן</bdi> <bdi>חדש\\ 2</bdi>')
})
