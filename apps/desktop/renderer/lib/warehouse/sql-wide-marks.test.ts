/*
 * Checks that wide marks are listed once each, and those in texts or comments not.
 */
import { expect, test } from 'vitest'
import { findWideMarks } from './sql-wide-marks'

test.each([
  ['SELECT 地区，count（*） FROM 订单表；', '， （ ） ；'],
  [`SELECT "销售额（万元）", 'a，''b；' FROM t -- 说明：（旧）\n/* 见，\n下。 */`, ''],
])('%s', (sql, marks) => expect(findWideMarks(sql)).toBe(marks))
