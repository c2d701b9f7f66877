/*
 * Feeds bytes of mixed encodings to the output decoder and compares the joined text. A decoder
 * holds back an unfinished line between reads, so what end returns has to be added, and each input
 * gets a decoder of its own.
 */
import { expect, test } from 'vitest'
import { createOutputDecoder } from './decode-output'

const GBK = Buffer.from('d6d0cec4', 'hex')

test('reads what a program prints in several encodings, wherever it is cut', () => {
  const bytes = Buffer.concat(
    ['中文\n', GBK, ',1\n文:', GBK, '\n好', Buffer.from('e4bd', 'hex'), '\nfin ', GBK].map((part) =>
      Buffer.from(part as string),
    ),
  )
  // Chunks of each size from one byte to the whole, so that cuts fall inside characters as well as
  // lines.
  for (let size = 1; size <= bytes.length; size++) {
    const decoder = createOutputDecoder()
    let text = ''
    for (let start = 0; start < bytes.length; start += size)
      text += decoder.read(bytes.subarray(start, start + size))
    expect(text + decoder.end()).toBe('中文\n中文,1\n文:中文\n好\uFFFD\nfin 中文')
  }
})

test('reads the lines of an older Russian file as one, beside those of a Western one', () => {
  const text =
    'Товар;Выручка\nЯблочный сок;120\nИтого с доставкой;200\nОтмененные заказы не входят;5\nZürich\n'
  // Moves Cyrillic letters to their windows-1251 bytes: А is U+0410, and 0x410 - 0x350 = 0xc0. The
  // ü stays at 0xfc.
  const bytes = Buffer.from([...text].map((sign) => sign.charCodeAt(0) - (sign > 'ÿ' ? 0x350 : 0)))
  const decoder = createOutputDecoder()
  expect(decoder.read(bytes) + decoder.end()).toBe(text)
})

test('reads the lines of an older Turkish file as one, though most hold few of its letters', () => {
  const decoder = createOutputDecoder()
  // Typed as the Western letters that share the Turkish bytes: þ and ş are both 0xfe.
  const bytes = Buffer.from('Bölge;Satýþ\nÝzmir;Çaðlar\nDiyarbakýr;Oðuz Iþýk\n', 'latin1')
  expect(decoder.read(bytes) + decoder.end()).toBe('Bölge;Satış\nİzmir;Çağlar\nDiyarbakır;Oğuz Işık\n')
})

test('reads the lines that a search finds in older files, and the names of those files', () => {
  for (const end of ['\0', ':'])
    for (const [name, line, text] of [
      ['./cennik Łódź.csv', '2;£o¿ysko kulkowe;szt.;12 z³', '2;Łożysko kulkowe;szt.;12 zł'],
      ['C:/İZMİR/fiyat.csv', '2;Iþýklý gölge;adet', '2;Işıklı gölge;adet'],
    ]) {
      // The name is written in UTF-8 and the rest in single bytes, so one line holds two
      // encodings.
      const bytes = Buffer.concat([Buffer.from(name + end), Buffer.from(`${line}\n`, 'latin1')])
      const decoder = createOutputDecoder()
      expect(decoder.read(bytes) + decoder.end()).toBe(`${name}${end}${text}\n`)
    }
})
