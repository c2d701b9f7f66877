import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'

test('the columns that are not drawn keep their place, however many they are', async () => {
  // It measures texts in a page. Another test of this process may have loaded it already.
  vi.resetModules()
  vi.doMock('./column-widths', () => ({ measureColumns: () => [] }))
  vi.stubGlobal('navigator', { languages: [] })
  const { DataTable } = await import('./DataTable')
  const columns = Array.from({ length: 1200 }, (_, i) => ({
    key: `c${i}`,
    label: `c${i}`,
    type: 'text' as const,
  }))
  const html = renderToStaticMarkup(<DataTable columns={columns} rows={[{ c0: 1 }]} />)
  const cells = html.match(/<td[^>]*>/g)!.map((cell) => Number(/colSpan="(\d+)"/i.exec(cell)?.[1] ?? 1))
  // More than a thousand in one cell, browsers take for a thousand.
  expect(Math.max(...cells)).toBeLessThanOrEqual(1000)
  expect(cells.reduce((sum, span) => sum + span)).toBe(1200)
})
