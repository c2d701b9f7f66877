import { expect, it } from 'vitest'
import { withoutBoldMarks } from './without-bold-marks'

it.each([
  ['**138****0001** and **139****0002**', '138****0001 and 139****0002'],
  ['张**的订单（2**10）', '张**的订单（2**10）'],
  ['王**：**5**元', '王**：5元'],
])('%s', (text, plain) => {
  expect(withoutBoldMarks(text)).toBe(plain)
})
