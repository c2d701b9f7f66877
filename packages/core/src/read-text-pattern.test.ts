import { expect, test } from 'vitest'
import { findPlaces } from './find-places'
import { asSearched, withPlainSigns } from './plain-signs'
import { readTextPattern } from './read-text-pattern'

const find = (query: string, text: string) => text.match(new RegExp(readTextPattern(query), 'iu'))?.[0]

test('marks of Markdown that are searched hold nobody up at a long row of them', () => {
  const banner = `/${'*'.repeat(200)}/`
  expect(find('******结论', `${banner} ******结论`)).toBe('******结论')
  expect(find('*****x', banner)).toBeUndefined()
})

test('what was typed finds signs that look the same', () => {
  for (const text of ['**1.234,56\u00a0€**', '\u22125,4\u202f%', 'Q4\u2011Umsatz', '¥12万', 'l\u2019année'])
    expect(find(withPlainSigns(text.replaceAll('*', '')).replace('¥', '￥'), text)).toBeTruthy()
})

test('signs of either width find the other', () => {
  for (const [typed, text] of [
    ['GMV(万元),"满300-50"', 'ＧＭＶ（万元），＂满３００－５０＂'],
    ['[a]^b\\', '［ａ］＾ｂ＼'],
  ] as const) {
    expect(find(typed, text)).toBe(text)
    expect(find(text, typed)).toBe(typed)
    expect(asSearched(text)).toBe(asSearched(typed))
  }
})

test('a search asks for no accents, and minds none', () => {
  for (const [typed, text] of [
    ['etats generaux', 'États généraux'],
    ['Théorème', 'THEOREME'],
    ['lodz', 'Łódź'],
    ['da nang', 'Đà Nẵng'],
    ['izmir', 'İZMİR'],
    ['ışık', 'IŞIK'],
    ['IŞIK', 'ışık'],
    ['Málaga', 'MA\u0301LAGA'],
    ['strasse', 'Straße'],
    ['Weiß', 'WEISS'],
    ['coeur', 'cœur'],
    ['か', 'か'],
    ['Aussagewörter', 'Aus\u00adsage\u00adwör\u00adter'],
    ['Leucht\u00adturm', 'Leuchtturm'],
  ] as const) {
    expect(find(typed, text)).toBe(text)
    expect(asSearched(text)).toBe(asSearched(typed))
  }
  expect(find('か', 'が')).toBeUndefined()
  expect(findPlaces('Herr Weiß, Frau Weiss.', 'weiss')).toEqual([
    { start: 5, end: 9 },
    { start: 16, end: 21 },
  ])
  expect(findPlaces('Weiß', 'weis')).toEqual([])
  expect(findPlaces('İZMİR için', 'icin')).toEqual([{ start: 6, end: 10 }])
  expect(findPlaces('Weiß\u00adbier hier', 'hier')).toEqual([{ start: 10, end: 14 }])
})
