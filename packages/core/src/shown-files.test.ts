import { expect, test } from 'vitest'
import { listShownFiles } from './shown-files'

const block = (language: string, spec: object): string => `\`\`\`${language}\n${JSON.stringify(spec)}\n\`\`\``

test('lists the files that an answer shows, in their order', () => {
  const answer = [
    '![Sales](/data/fig.png) and ![](</my data/a (1).png> "By day"), ![Two](my%20figures/b (2).png)',
    block('datatable', { src: 'data/sales.json' }),
    block('datatable', { columns: [], rows: [{ src: 'no file' }] }),
    block('image-preview', { items: [{ src: 'a.png' }, { src: 'b.png' }] }),
    block('chart', { src: 'none.json' }),
    '![far](https://example.com/a.png) [a link](/data/c.png)',
    'Unfinished: ```html-preview\n{"src": ```',
    block('pdf-preview', { src: '/data/report.pdf' }),
  ].join('\n\n')
  expect(listShownFiles(answer).map(({ name }) => name)).toEqual([
    '/data/fig.png',
    '/my data/a (1).png',
    'my figures/b (2).png',
    'data/sales.json',
    'a.png',
    'b.png',
    '/data/report.pdf',
  ])
})
