/*
 * Checks three parts of the WeChat channel without a network: how Markdown is turned into plain
 * text, which errors are worth another try, and which media targets and keys are accepted. The
 * tests share no state and can run in any order.
 */
import { expect, test } from 'vitest'
import { retryWithBackoff, WeixinApiError } from './api-error'
import { parseAesKey, uploadToCdn } from './file-store'
import { markdownToPlainText } from './plain-text'

test('Markdown becomes plain text, and names and code stay as they are', () => {
  const shown: [string, string][] = [
    ['## Title\n\n\n\n***a*** __b__ ~~c~~', 'Title\n\na b c'],
    ['5 * 3 * 2 is *more* than 2 ** 3 ** 1 _ 4 _', '5 * 3 * 2 is more than 2 ** 3 ** 1 _ 4 _'],
    ['138****0001，139****0002，张**、李**', '138****0001，139****0002，张**、李**'],
    ['Ann D***, ab**cd, ef**gh, 张**：**5**', 'Ann D***, ab**cd, ef**gh, 张**：5'],
    ['12*30*1.1 和*重点*', '12*30*1.1 和重点'],
    ['snake_case_name and `__init__.py`', 'snake_case_name and __init__.py'],
    ['```py\n  x = a*b*c\n\n\n\n# no title\n```\nend', '  x = a*b*c\n\n\n\n# no title\n\nend'],
    ['[docs](http://a.b) ![alt](c.png)', 'docs (http://a.b) [alt]'],
    ['> quote\n* one\n  1.  two\n***', 'quote\n- one\n1. two\n---'],
    ['+ 12 %\n- 5 %\n+ more', '+ 12 %\n- 5 %\n- more'],
    ['2**10 + 2**5, **7**, Q1**12%**, **8**', '2**10 + 2**5, 7, Q1**12%**, 8'],
    ['1500.\n\nThat is *more*.', '1500.\n\nThat is more.'],
    ['5\\*3 + 4\\*2, \\$5, 2026\\. \\_a\\_ C:\\tmp', '5*3 + 4*2, $5, 2026. _a_ C:\\tmp'],
    ['3*(4+5)*2, count(*), *net* sum(*)', '3*(4+5)*2, count(*), net sum(*)'],
  ]
  // Compares the whole lists at once, so one run shows the differences of all pairs.
  expect(shown.map(([markdown]) => markdownToPlainText(markdown))).toEqual(shown.map(([, text]) => text))
})

test('what may pass is tried four times, and a refusal once', async () => {
  const attemptsOf = async (error: Error) => {
    let attempts = 0
    const work = () => {
      attempts++
      return Promise.reject(error)
    }
    // The 3 counts the repeats, so work runs 1 + 3 = 4 times at most. The error that comes out has
    // to be the very object that went in.
    await expect(retryWithBackoff(work, 3, 1)).rejects.toBe(error)
    return attempts
  }
  const refused = (status: number, ret?: number, errcode?: number) =>
    new WeixinApiError('refused', status, ret, errcode)
  // The shape in which Node's fetch reports a broken connection: a TypeError with the code in its
  // cause.
  const lost = Object.assign(new TypeError('fetch failed'), { cause: { code: 'ECONNRESET' } })
  for (const error of [refused(429), refused(503), refused(200, -1, -1), lost])
    expect(await attemptsOf(error)).toBe(4)
  // A 503 alone is tried again above, but with errcode -14 it is not: that code outweighs the
  // status.
  for (const error of [refused(404), refused(200, 5), refused(503, 0, -14), new SyntaxError('no JSON')])
    expect(await attemptsOf(error)).toBe(1)
})

test('files go to the media store only, and only with a whole key', async () => {
  const upload = (target: string) => uploadToCdn('https://media.example', target, 'key', Buffer.alloc(16))
  await expect(upload('https://other.example/c2c')).rejects.toThrow('unexpected host: other.example')
  // The host is the right one here, so the scheme is what fails, in capitals too.
  await expect(upload('HTTP://media.example/c2c')).rejects.toThrow('must use HTTPS')
  expect(() => parseAesKey(Buffer.alloc(24).toString('base64'))).toThrow('got 24 bytes')
})
