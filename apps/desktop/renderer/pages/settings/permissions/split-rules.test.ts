/*
 * Checks how splitRules cuts one typed line into single rules.
 */
import { expect, test } from 'vitest'
import { splitRules } from './split-rules'

// The last two rows have commas or capitals with brackets inside a quoted command, which must not
// cut the rule.
test.each([
  ['Bash(rm *), Bash（mv *）、Read', ['Bash(rm *)', 'Bash（mv *）', 'Read']],
  ['Read, Edit、Bash(rm *)，', ['Read', 'Edit', 'Bash(rm *)']],
  ['mcp__my-crm, mcp__wiki__*, Read', ['mcp__my-crm', 'mcp__wiki__*', 'Read']],
  ['Bash(rm *) Bash(mv *)Read(a/*) Edit', ['Bash(rm *)', 'Bash(mv *)', 'Read(a/*)', 'Edit']],
  ['Bash(python -c "f(1), G(2)")', ['Bash(python -c "f(1), G(2)")']],
  ['Bash(psql -c "select sum(a) OVER (b)")', ['Bash(psql -c "select sum(a) OVER (b)")']],
])('%s', (typed, rules) => {
  expect(splitRules(typed)).toEqual(rules)
})
