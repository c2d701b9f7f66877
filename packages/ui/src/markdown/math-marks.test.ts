/*
 * Feeds writeMathMarks with two tables of texts: those of the first must come back with their
 * formulas between double dollars, those of the second exactly as they went in.
 */
import { expect, test } from 'vitest'
import { writeMathMarks } from './math-marks'

// A bar within a formula becomes \vert in a table's row, where it would end the cell, and stays in
// the line above the table. In a quote, the lines added for a block repeat its "> ".
test.each([
  ['Here \\(x^2\\) and \\[y\\] in a line', 'Here $$x^2$$ and $$y$$ in a line'],
  ['So:\n\\[\nx = 1\n\\]\nand', 'So:\n$$\nx = 1\n$$\nand'],
  ['> \\[ x \\]', '> $$\n> x\n> $$'],
  ['$利润=收入-成本$，$x$（元）', '$$利润=收入-成本$$，$$x$$（元）'],
  ['$P(A|B)$\n| $P(A | B)$ | $\\|x$ |', '$$P(A|B)$$\n| $$P(A \\vert  B)$$ | $$\\vert x$$ |'],
  ['$$|x|$$\n| $$|x - 3| \\le 2$$ | 5 |', '$$|x|$$\n| $$\\vert x - 3\\vert  \\le 2$$ | 5 |'],
  [
    '$x \\in [0, 1)$, $]a,b[$, $p^*$, $5 \\text{ rows per day}$',
    '$$x \\in [0, 1)$$, $$]a,b[$$, $$p^*$$, $$5 \\text{ rows per day}$$',
  ],
  ['With $x$, $n-1$, $f(x)$ and $2x^2 + 1 = 3$.', 'With $$x$$, $$n-1$$, $$f(x)$$ and $$2x^2 + 1 = 3$$.'],
])('%j holds formulas', (text, marked) => expect(writeMathMarks(text)).toBe(marked))

// A formula already between double dollars counts as unchanged too.
test.each([
  'From $5 to $10, $5-$10, $1,$2 or US$ and A$; $5$ too',
  '| 美元$|欧元|港元$|',
  '| Revenue ($) | Cost ($) | Cost [$] | Tax [$] |',
  '| Café | $$ | Rome | $$ |\n| Bistro | $$$ | Oslo | $ |',
  '| Revenue ($M) | Share | Cost (US$) |',
  'net_revenue ($) = 5, net_cost ($) = 6; a = $5, b = **$-4**',
  'Pay $5 for order_items in US$.',
  '美元（$）和港元（HK$）、$AAA，$BBB',
  '$HOME/$PATH, "$a lot of money$"',
  '`$x$` and ```\n\\(x\\) $y$\n``` and $$z$$',
  'a \\[not closed, b \\$c$',
  '[\\[Security\\]](https://a.example) of row\\[0\\]',
])('%j holds none', (text) => expect(writeMathMarks(text)).toBe(text))
