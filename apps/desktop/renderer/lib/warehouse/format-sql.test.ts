/*
 * Checks that formatting keeps multi-line texts, prefixed texts and an extension's operator whole,
 * and returns an unclosed text unchanged.
 */
import { expect, test } from 'vitest'
import { formatSql } from './format-sql'

test.each([
  ["select 'a'\r\n 'b'", "SELECT\n  'a'\r\n 'b'"],
  ["select E'a\\''\n'b', ',\n'", "SELECT\n  E'a\\''\n'b',\n  ',\n'"],
  ["select N'a''b'", "SELECT\n  N'a''b'"],
  ["select 'a", "select 'a"],
  ["select a &@~ 'b'", "SELECT\n  a &@~ 'b'"],
])('%j keeps its texts and operators', (text, formatted) => expect(formatSql(text)).toBe(formatted))
