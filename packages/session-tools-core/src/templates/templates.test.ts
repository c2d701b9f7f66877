/*
 * Pins down the template renderer on small inputs, its limits on size and time, and the tool that
 * turns a source's template into a page. The last test goes through the session's tool pool and
 * real files, so it covers the lookup, the header and the warnings together.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSessionToolPool } from '../session-tool-pool'
import { renderMustache } from './mustache'

// Some rows show less obvious rules. In `{{a.b}}` the inner `a` lacks `b`, so the whole path is
// sought further out and gives 1. `{{/ list}}` has a blank and closes nothing, so the `x` after
// the opening tag stays although the list is empty. `{{toString}}` is blank because inherited
// properties do not count, while an array's own `length` does.
test.each([
  ['Hi {{name}}, {{{name}}}!', { name: `<b>'&"` }, `Hi &lt;b&gt;&#39;&amp;&quot;, <b>'&"!`],
  ['{{#a}}[{{.}}]{{/a}}{{^a}}none{{/a}}', { a: ['x', 0] }, '[x][0]'],
  ['{{#a}}[{{.}}]{{/a}}{{^a}}none{{/a}}', { a: [] }, 'none'],
  ['{{#user}}{{name}}{{/user}}', { name: 'Top', user: { id: 1 } }, 'Top'],
  ['{{#x}}{{a.b}}{{/x}}', { a: { b: 1 }, x: { a: {} } }, '1'],
  ['{{#a}}{{#a}}{{n}}{{/a}};{{/a}}', { a: { n: 1, a: { n: 2 } } }, '2;'],
  ['{{#no}}x{{/no}}{{^no}}y{{/no}}{{#yes}}z{{/yes}}', { no: '', yes: {} }, 'yz'],
  ['{{#list}}x{{/ list}} {{! note }}{{> part}}{{/x}}{{open', { list: [] }, 'x {{open'],
  ['{{list}} {{list.1}} {{list.length}} {{none}} {{toString}}', { list: [1, 2.5, null] }, '1,2.5, 2.5 3  '],
])('%s with %j gives %s', (template, data, page) => {
  expect(renderMustache(template, data)).toBe(page)
})

test('a template that multiplies itself is given up', () => {
  const list = Array.from({ length: 100 }, () => 'x')
  // Six nested loops over 100 entries would render the inner text 100^6 times, which is 10^12.
  const nested = (text: string) => `${'{{#list}}'.repeat(6)}${text}${'{{/list}}'.repeat(6)}`
  // Each copy has 900,000 characters, so the 23rd passes the limit of 20,000,000.
  expect(() => renderMustache(nested('long text'.repeat(100_000)), { list })).toThrow('The page is too large')
  // Empty text uses up no characters, so only the time limit can end this one, after about 2
  // seconds.
  expect(() => renderMustache(nested(''), { list })).toThrow('The page takes too long')
})

test("the agent fills a source's template and gets a page of its own each time", async () => {
  const workspace = mkdtempSync(join(homedir(), 'workspace-'))
  const folder = join(workspace, 'sources/crm/templates')
  mkdirSync(folder, { recursive: true })
  // The comma after `body` leaves an empty name, which is dropped. The data below has only a
  // title, hence the one warning about `body`.
  writeFileSync(
    join(folder, 'issue.html'),
    '<!--\n@template issue\n@name Issue\n@required title, body,\n-->{{title}}',
  )
  const pool = createSessionToolPool({ id: 's1' }, workspace)
  const render = async (template: string, source = 'crm') =>
    (await pool.callTool('mcp__session__render_template', { source, template, data: { title: 'A' } })).content

  // Calls made at once can get the same millisecond in their file name, and must still end up with
  // three different files.
  const answers = await Promise.all([render('issue'), render('issue'), render('issue')])
  const paths = answers.map((answer) => /Output: (.*)/.exec(answer)![1]!)
  expect(new Set(paths).size).toBe(3)
  expect(readFileSync(paths[2]!, 'utf8')).toMatch(/-->A$/)
  expect(answers[0]).toMatch(/^Rendered template: Issue\n/)
  expect(answers[0]).toContain('Warnings:\n  - Missing required field: "body"\nThe template')
  // Both this id and the slug below would lead back to files that exist; they are refused for
  // their form.
  expect(await render('../templates/issue')).toContain('Template "../templates/issue" not found')
  expect(await render('issue', '../sources/crm')).toContain('Source "../sources/crm" not found')
})
