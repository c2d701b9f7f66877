import { expect, test } from 'vitest'
import { createOutputDecoder, decodeText } from './decode-text'

const GBK = Buffer.from('d6d0cec4', 'hex')
const join = (...parts: (string | Buffer)[]) =>
  Buffer.concat(parts.map((part) => Buffer.from(part as string)))

test.each([
  ['UTF-8', Buffer.from('中文 é'), {}, '中文 é'],
  ['UTF-8 with a mark', Buffer.from('\uFEFF中文'), {}, '中文'],
  ['UTF-16 with a mark', Buffer.from('\uFEFF中文', 'utf16le'), {}, '中文'],
  ['an older Chinese file', join('a,', GBK, '\n'), {}, 'a,中文\n'],
  ['an older Western file', Buffer.from('Zürich;5\x80\nCafé\n', 'latin1'), {}, 'Zürich;5€\nCafé\n'],
  ['two signs in a Western word', Buffer.from('Größe;Maß\n', 'latin1'), {}, 'Größe;Maß\n'],
  ['a page that says so itself', join('<meta charset="big5">', Buffer.from('a4a4', 'hex')), {}, /中$/],
  ['a text that speaks of such a page', Buffer.from('<meta charset="gbk"> 中文'), {}, /中文$/],
  ['what its sender declares', Buffer.from('e9', 'hex'), { charset: 'iso-8859-1' }, 'é'],
  ['a wrong declaration', GBK, { charset: 'utf-8' }, '中文'],
  ['a cut file', join('中', Buffer.from('e696', 'hex')), { isCut: true }, '中'],
  ['what fits no encoding', Buffer.from('41ff', 'hex'), {}, 'A\uFFFD'],
])('reads %s', (_case, bytes, source, text) => {
  const read = decodeText(bytes, source)
  if (typeof text === 'string') expect(read).toBe(text)
  else expect(read).toMatch(text)
})

test('reads what a program prints in several encodings, wherever it is cut', () => {
  const bytes = join('中文\n', GBK, ',1\n文:', GBK, '\n好', Buffer.from('e4bd', 'hex'), '\nfin ', GBK)
  for (let size = 1; size <= bytes.length; size++) {
    const decoder = createOutputDecoder()
    let text = ''
    for (let start = 0; start < bytes.length; start += size)
      text += decoder.read(bytes.subarray(start, start + size))
    expect(text + decoder.end()).toBe('中文\n中文,1\n文:中文\n好\uFFFD\nfin 中文')
  }
})
