/*
 * Checks the way from Markdown to Telegram messages in two stages. The table runs Markdown through
 * `markdownToTelegramHtml` and compares the whole HTML; the two tests below hand HTML straight to
 * `splitHtml` and read its pieces back with `htmlToPlainText`, so that a lost, doubled or halved
 * word shows.
 */
import { expect, test } from 'vitest'
import { markdownToTelegramHtml } from './markdown-html'
import { htmlToPlainText, splitHtml } from './split-html'

// Each row is a Markdown text and its exact HTML. Many rows guard against reading too much as
// markup: asterisks that mask a number or multiply must stay, while real emphasis beside Chinese
// punctuation must still be found. In tables the widest cell sets the column: `x || y` has six
// letters, so `a` gets five blanks more.
test.each([
  ['# A **b** c', '<b>A b c</b>'],
  ['Use `a < b` & _go_ ~~on~~', 'Use <code>a &lt; b</code> &amp; <i>go</i> <s>on</s>'],
  ['```ts\nlet a = "<b>"\n```', '<pre><code class="language-ts">let a = &quot;&lt;b&gt;&quot;</code></pre>'],
  ['- one\n- two\n  1. x\n  2. y', '• one\n• two\n  1. x\n  2. y'],
  ['[site](https://a.b/?c&d) and [file](/etc/x)', '<a href="https://a.b/?c&amp;d">site</a> and file'],
  ['**“你好”**是问候，说**（小声）**再见', '<b>“你好”</b>是问候，说<b>（小声）</b>再见'],
  ['**总额：**1,234 元，约**¥9**万，价*(1-x)*量', '<b>总额：</b>1,234 元，约<b>¥9</b>万，价*(1-x)*量'],
  [
    '10~20 元，30~40 件，12*30*1.1，*重点*，***b***',
    '10~20 元，30~40 件，12*30*1.1，<i>重点</i>，<i><b>b</b></i>',
  ],
  ['(**a**) `b**“c”**`', '(<b>a</b>) <code>b**“c”**</code>'],
  ['见https://a.b/c，**请看**', '见<a href="https://a.b/c">https://a.b/c</a>，<b>请看</b>'],
  ['<script>x</script>', '&lt;script&gt;x&lt;/script&gt;'],
  ['> a\n>> b', '<blockquote>a\n\nb</blockquote>'],
  ['|名称|n|\n|-|-|\n|**a**|1|', '<pre>名称 | n\n-----|--\na    | 1</pre>'],
  [
    '|a|b|\n|-|-|\n|`x || y`|5|\n|1|2|3|',
    '<pre>a      | b |\n-------|---|--\nx || y | 5 |\n1      | 2 | 3</pre>',
  ],
  ['|a|\n|-|\n| 1 | 2 |', '<pre>a |\n--|--\n1 | 2</pre>'],
  ['1. Ann\n1. Bob\n3. Cid', '1. Ann\n1. Bob\n3. Cid'],
  ['1. a\n1. b', '1. a\n2. b'],
  [
    '- 2026. 03. 05.: 7\n- > 100: 3\n- > Said',
    '• 2026. 03. 05.: 7\n• &gt; 100: 3\n• <blockquote>Said</blockquote>',
  ],
  ['138****0001，139****0002，张**、李**', '138****0001，139****0002，张**、李**'],
  ['a***@b.test, c***@b.test, 090-****-1234', 'a***@b.test, c***@b.test, 090-****-1234'],
  ['**(a+b)*2=1.2*(1+5%)**，毛利/收入*100%', '<b>(a+b)*2=1.2*(1+5%)</b>，毛利/收入*100%'],
  ['+ **12** %\n- 5 %\n\n2**10 + 2**5', '+ <b>12</b> %\n\n- 5 %\n\n2**10 + 2**5'],
  ['1. - 5 % N\n2. + 3 % S', '1. - 5 % N\n2. + 3 % S'],
  ['count(*) is *5*, not t.*, (*)', 'count(*) is <i>5</i>, not t.*, (*)'],
  ['(a+b)*(c+d)*(e+f), *f*(x)', '(a+b)*(c+d)*(e+f), <i>f</i>(x)'],
  ['- [x] > 5\n\n- [ ] b', '• ☑ &gt; 5\n• ☐ b'],
  ['[2024]: 120\n[2025]: 140', '[2024]: 120\n[2025]: 140'],
  ['see [it]\n\n[it]: https://a.b/c', 'see <a href="https://a.b/c">it</a>'],
  ['5 &lt; 6&nbsp;%, `&lt;`', '5 &lt; 6\u00A0%, <code>&amp;lt;</code>'],
  ['|n|sum|\n|-|-|\n|a<br>b|10|', '<pre>n   | sum\n----|----\na b | 10</pre>'],
])('%j', (markdown, html) => {
  expect(markdownToTelegramHtml(markdown)).toBe(html)
})

test('a long text is cut between words into pieces whose tags are closed', () => {
  // The 60 words make 769 letters of HTML. The tags around the code take 43 of the 200 allowed,
  // which leaves 157 a piece, so at least five pieces are needed.
  const text = Array.from({ length: 60 }, (_, i) => `word${i} &amp;`).join(' ')
  const pieces = splitHtml(`<b>Title</b>\n\n<pre><code class="language-x">${text}</code></pre>`, 200)
  expect(pieces.length).toBeGreaterThan(3)
  for (const piece of pieces) {
    expect(piece.length).toBeLessThanOrEqual(200)
    // No `<` may stand within the code, so each piece must open and close both tags itself,
    // language included.
    expect(piece).toMatch(/^(<b>Title<\/b>\s+)?<pre><code class="language-x">[^<]*<\/code><\/pre>$/)
  }
  // A cut may keep or drop the blank it falls on, so any run of blanks counts as one. A word cut
  // in two would still show as two.
  const words = pieces.map(htmlToPlainText).join(' ').split(/\s+/)
  expect(words).toEqual(['Title', ...htmlToPlainText(text).split(' ')])
})

test('a word longer than a message is cut, but no character reference in it', () => {
  // The 17 letters and `&lt;` make 21, one more than fits, so a plain cut at 20 would part the
  // reference from its semicolon.
  const pieces = splitHtml(`a ${'x'.repeat(17)}&lt;${'😀'.repeat(12)}`, 20)
  expect(pieces.map(htmlToPlainText).join('').replace(' ', '')).toBe(`a${'x'.repeat(17)}<${'😀'.repeat(12)}`)
  expect(pieces.every((piece) => !/&[a-z]*$|^[a-z]*;/.test(piece))).toBe(true)
  // Half a character can't be encoded.
  expect(() => pieces.map(encodeURIComponent)).not.toThrow()
})
