/*
 * Draws Markdown with PLUGINS through ReactMarkdown and compares the whole HTML. Marks beside
 * Chinese letters and punctuation must work, where CommonMark alone would leave some as plain
 * signs. Stars that mask digits, multiply or stand for a power must remain as written.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { PLUGINS } from './block-options'

// Each case pairs a text with the inside of its paragraph. CommonMark does not let ** close
// between a quotation mark and a letter, as in **“你好”**是. The counterparts are masked numbers such
// as 138****0001 and products such as 12*30*1.1, some in one line with real marks. In the last
// case a line that begins with a number mark, bold or not, gets a break before it, but 第3页 does
// not.
test.each([
  [
    '**“你好”**是问候，他说**（小声）**再见',
    '<strong>“你好”</strong>是问候，他说<strong>（小声）</strong>再见',
  ],
  ['~~“旧的”~~换成*“新的”*了', '<del>“旧的”</del>换成<em>“新的”</em>了'],
  ['10~20 元，30~40 件', '10~20 元，30~40 件'],
  ['12*30*1.1=396，这是*重点*，*see a*b*', '12*30*1.1=396，这是<em>重点</em>，*see a*b*'],
  ['王伟 138****0001，李芳 139****0002', '王伟 138****0001，李芳 139****0002'],
  ['尾号****1234和****5678，张**、李**，王*伟、赵*敏', '尾号****1234和****5678，张**、李**，王*伟、赵*敏'],
  [
    '用MySQL**“慢查询”**日志，再**重启**Redis**`6`**次',
    '用MySQL<strong>“慢查询”</strong>日志，再<strong>重启</strong>Redis<strong><code>6</code></strong>次',
  ],
  ['**金额(元)**Q1**（含税）**', '<strong>金额(元)</strong>Q1<strong>（含税）</strong>'],
  [
    '110***、119***，王*和李*，王**和李**，*.sql、*.txt',
    '110***、119***，王*和李*，王**和李**，*.sql、*.txt',
  ],
  ['金额=单价*数量*折扣，毛利率=毛利/收入*100%', '金额=单价*数量*折扣，毛利率=毛利/收入*100%'],
  ['*注：金额=单价*数量，不含税*', '*注：金额=单价*数量，不含税*'],
  ['**(a+b)*2=1.2*(1+5%)**，*f*(x)', '<strong>(a+b)*2=1.2*(1+5%)</strong>，<em>f</em>(x)'],
  ['张*（090-****-1234）、李*（090-****-5678）', '张*（090-****-1234）、李*（090-****-5678）'],
  ['张**：**5**元，西湖区***路***号', '张**：<strong>5</strong>元，西湖区***路***号'],
  ['函数 f(**a) 和 g(**b)', '函数 f(**a) 和 g(**b)'],
  ['2**10 + 2**5', '2**10 + 2**5'],
  ['**2**10**，**合计**', '<strong>2**10</strong>，<strong>合计</strong>'],
  ['Q1**12%**，**合计**', 'Q1**12%**，<strong>合计</strong>'],
  ['iPhone**15**Pro', 'iPhone<strong>15</strong>Pro'],
  ['见https://a.b/c，**请看**', '见<a href="https://a.b/c">https://a.b/c</a>，<strong>请看</strong>'],
  ['见https://a.b/c，**请看**吧', '见<a href="https://a.b/c">https://a.b/c</a>，<strong>请看</strong>吧'],
  [
    '[说明，一](https://a.b/说明，一)',
    '<a href="https://a.b/%E8%AF%B4%E6%98%8E%EF%BC%8C%E4%B8%80">说明，一</a>',
  ],
  [
    '分三步：\n1、检查\n说明\n**2、清理**\n（3）复查，见\n第3页',
    '分三步：<br/>\n1、检查\n说明<br/>\n<strong>2、清理</strong><br/>\n（3）复查，见\n第3页',
  ],
])('%s', (text, html) => {
  // The single paragraph around it also shows that numbered lines did not become a list.
  expect(renderToStaticMarkup(createElement(ReactMarkdown, { remarkPlugins: PLUGINS }, text))).toBe(
    `<p>${html}</p>`,
  )
})
