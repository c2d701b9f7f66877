/*
 * Checks that bytes of files, pages and mails become the right text, with and without hints about
 * their encoding. The first table pairs hand-made bytes with what is expected of them. The second
 * starts from readable text, which encode turns into bytes by running TextDecoder backwards, since
 * the platform's TextEncoder writes only UTF-8.
 */
import { expect, test } from 'vitest'
import { decodeText } from './decode-text'

const GBK = Buffer.from('d6d0cec4', 'hex')
/**
 * Strings become UTF-8 and buffers keep their bytes, so one input can mix encodings.
 */
const join = (...parts: (string | Buffer)[]) =>
  Buffer.concat(parts.map((part) => Buffer.from(part as string)))

// Each row holds a name, the bytes, the hints and the expected text, or a pattern where only the
// end matters. The last row shows the tolerance for damage: read as UTF-8 it has 11 gaps, so
// another encoding may leave up to 11 / 4 = 2.75, and the half character at its end leaves one.
test.each([
  ['UTF-8', Buffer.from('中文 é'), {}, '中文 é'],
  ['UTF-8 with a mark', Buffer.from('\uFEFF中文'), {}, '中文'],
  ['UTF-16 with a mark', Buffer.from('\uFEFF中文', 'utf16le'), {}, '中文'],
  ['an older Chinese file', join('a,', GBK, '\n'), {}, 'a,中文\n'],
  ['an older Western file', Buffer.from('Zürich;5\x80\nCafé\n', 'latin1'), {}, 'Zürich;5€\nCafé\n'],
  [
    'signs of Windows',
    Buffer.from('It\x92s paid\nWe\x92ve \x93all\x94\n', 'latin1'),
    {},
    'It’s paid\nWe’ve “all”\n',
  ],
  ['two signs in a Western word', Buffer.from('Größe;Maß\n', 'latin1'), {}, 'Größe;Maß\n'],
  ['a page that says so itself', join('<meta charset="big5">', Buffer.from('a4a4', 'hex')), {}, /中$/],
  ['a text that speaks of such a page', Buffer.from('<meta charset="gbk"> 中文'), {}, /中文$/],
  ['what its sender declares', Buffer.from('e9', 'hex'), { charset: 'iso-8859-1' }, 'é'],
  ['a wrong declaration', GBK, { charset: 'utf-8' }, '中文'],
  ['a cut file', join('中', Buffer.from('e696', 'hex')), { isCut: true }, '中'],
  ['what fits no encoding', Buffer.from('ffff', 'hex'), {}, '\uFFFD\uFFFD'],
  ['a Western name with ÿ', Buffer.from("L'Haÿ-les-Roses", 'latin1'), {}, "L'Haÿ-les-Roses"],
  ['a Japanese mail', Buffer.from('1b2442404740291b2842', 'hex'), {}, '税制'],
  [
    'a damaged file',
    join('Köln;Größe\nM', Buffer.from('c3', 'hex'), 'nchen'),
    {},
    'Köln;Größe\nM\uFFFDnchen',
  ],
  ['a damaged file with a mark', join('\uFEFFK', Buffer.from('f6', 'hex'), 'ln'), {}, 'K\uFFFDln'],
  [
    'a damaged page that says so',
    Buffer.from('94848fe382cc8d878c76ff', 'hex'),
    { charset: 'shift_jis' },
    '売上の合計\uFFFD',
  ],
  ['a damaged Chinese file', join(GBK, GBK, GBK.subarray(0, 3), '\n'), {}, '中文中文中\uFFFD\n'],
])('reads %s', (_case, bytes, source, text) => {
  const read = decodeText(bytes, source)
  if (typeof text === 'string') expect(read).toBe(text)
  else expect(read).toMatch(text)
})

/**
 * First bytes run from 0x80 to 0xff, each with all 256 second bytes.
 */
const pairs = Array.from({ length: 0x8000 }, (_, i) => Uint8Array.of(0x80 + (i >> 8), i & 0xff))
const singles = Array.from({ length: 0x100 }, (_, i) => Uint8Array.of(i))

function encode(text: string, encoding: string): Buffer {
  const decoder = new TextDecoder(encoding)
  // Later entries win, so a sign that one byte can write gets that byte. Characters of three or
  // four bytes, which euc-jp and gb18030 also have, are not in the map. For a sign without an
  // entry Buffer.from receives undefined and throws, so a table can't quietly test other bytes
  // than it shows.
  const bytesOf = new Map([...pairs, ...singles].map((bytes) => [decoder.decode(bytes), bytes]))
  return join(...[...text].map((sign) => Buffer.from(bytesOf.get(sign)!)))
}

// Neighbouring encodings need each other's rows here: 0xfe is ş in windows-1254 and þ in
// windows-1252, so only the text around it can decide between the Turkish and the Icelandic table.
test.each([
  ['shift_jis', '商品名,売上\nりんご,120\nみかんジュース,80\n送料込みの合計,200\n'],
  ['shift_jis', '注文番号,品名,HSコード,数量,納期\nAB-1203-7,小型モーター,8501.10.00,１２,令和8年12月31日\n'],
  ['shift_jis', '顧客,金額\n大阪貿易,5\n'],
  ['euc-jp', '商品名,売上\nりんご,120\nみかんジュース,80\n送料込みの合計,200\n'],
  ['euc-kr', '상품명,매출\n사과 주스,120\n배송비 포함 합계,200\n서울 강남구 지점,80\n취소된 주문은 제외,5\n'],
  ['big5', '說明,金額\n這是今年所有的訂單,120\n我們可以在下個月看到新的結果,200\n不包括已經取消的,5\n'],
  ['big5', '訂單編號,客戶,金額\n1001,張偉,120.5\n1002,王芳,80\n1003,李娜,99\n華東地區銷售額合計,300\n'],
  ['windows-1251', 'Товар;Выручка\nЯблочный сок;120\nИтого с доставкой;200\nОтменённые заказы не входят;5\n'],
  ['windows-1250', 'Województwo;Sprzedaż;Źródło\nŁódź;120;zapłacono\nŚląskie;80;jeszcze nie zapłacił\n'],
  ['windows-1250', 'Część;Cena\nŚruba;0,85 zł\nNakrętka;0,10 zł\n'],
  ['windows-1250', 'Termék;Ár\nTőkehal;120\nSör;80\n'],
  ['windows-1250', 'Zboží;Cena\nPřeprava;120\nKůže;80\n'],
  ['windows-1250', 'Regija;Kupac\nČakovec;Đurđica Živković\nPožega;Šime Ćosić\n'],
  ['windows-1253', 'Περιοχή;Πωλήσεις\nΑθήνα;120\nΘεσσαλονίκη;80\nΠάτρα;5\n'],
  ['windows-1254', 'Bölge;Satış;Müşteri\nİzmir;120;Gülçin Çağlar\nDiyarbakır;80;Café Işık\n'],
  ['windows-1255', 'אזור;מכירות\nתל אביב;120\nירושלים;80\nחיפה;5\nבאר שבע;7\n'],
  ['windows-1256', 'المنطقة;المبيعات\nالرياض;120\nجدة;80\nالمدينة المنورة;5\nالمجموع مع تكاليف الشحن;205\n'],
  ['windows-1252', 'Vörur;Verð\nÞorskur;120\nÝsa og síld;80\nMjólk;5\n'],
  ['windows-1252', 'Région;Ventes\nÎle-de-France;120\nRhône-Alpes à Lyon;80\nÇa et là;5\n'],
  ['koi8-r', 'Товар;Выручка\nЯблочный сок;120\nИтого с доставкой;200\nОтменённые заказы не входят;5\n'],
  ['gb18030', '商品名称,销售额\n苹果汁,120\n含运费的总计,200\n北京市海淀区门店,80\n不包括已取消的订单,5\n'],
  ['gb18030', '商品名稱,銷售額\n蘋果汁,120\n含運費的總計,200\n臺北市信義區門市,80\n不包括已取消的訂單,5\n'],
  ['euc-jp', '// 設定ファイルを読む\nx = 1;\n'],
  ['big5', '// 讀取設定檔案\nx = 1;\n'],
  ['gb18030', '// 读取配置文件\nx = 1;\n'],
])('reads a text of an older program in %s', (encoding, table) => {
  // No hint is passed, so the encoding has to be found from the bytes alone.
  expect(decodeText(encode(table, encoding))).toBe(table)
})
