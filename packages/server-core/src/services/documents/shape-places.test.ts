/*
 * Checks places in centimetres for the same shape, once directly on the slide and once within a
 * group.
 */
import { DOMParser } from '@xmldom/xmldom'
import { expect, test } from 'vitest'
import { elementsOf } from './drawn-text'
import { findPlace } from './shape-places'

test('a shape stands where one sees it, also within a group that was moved and made smaller', () => {
  const [x, y] = [720_000, 1_080_000]
  const shape = `<p:sp><a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="9" cy="9"/></a:xfrm></p:sp>`
  const group = `<p:grpSp><p:grpSpPr><a:xfrm><a:off x="3600000" y="0"/><a:ext cx="50" cy="50"/><a:chOff x="0" y="360000"/><a:chExt cx="100" cy="50"/></a:xfrm></p:grpSpPr>${shape}</p:grpSp>`
  const slide = `<p:spTree xmlns:p="urn:p" xmlns:a="urn:a">${shape}${group}</p:spTree>`
  const shapes = elementsOf(new DOMParser().parseFromString(slide, 'text/xml'), 'p:sp')
  // In the group, x is 3600000 + 720000 * 50 / 100 = 3960000, or 11 cm, and y is (1080000 -
  // 360000) * 50 / 50 = 720000, or 2 cm.
  expect(shapes.map(findPlace)).toEqual(['2.0, 3.0', '11.0, 2.0'])
})
