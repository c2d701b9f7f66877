import { expect, test } from 'vitest'
import { editPreferences, parsePreferences } from './preferences-form'

test('only the edited fields of the file change', () => {
  const content = JSON.stringify({
    name: 'Ana',
    location: { region: 'Lazio', city: 'Rome' },
    includeCoAuthoredBy: false,
    updatedAt: 1,
  })
  const edited = JSON.parse(editPreferences(content, { name: '', city: 'Ostia', notes: ' ' }))
  expect(edited).toEqual({
    location: { region: 'Lazio', city: 'Ostia' },
    includeCoAuthoredBy: false,
    notes: ' ',
    updatedAt: expect.any(Number),
  })
  expect(edited.updatedAt).toBeGreaterThan(1)
  expect(JSON.parse(editPreferences('{"location":{"city":"Rome"}}', { city: '' }))).toEqual({
    updatedAt: expect.any(Number),
  })
})

test('what is no text gives an empty field, and what is no JSON is refused', () => {
  expect(parsePreferences('{"name":7,"notes":{"a":1},"location":"Rome"}')).toEqual({
    name: '7',
    timezone: '',
    city: '',
    country: '',
    notes: '',
  })
  expect(() => parsePreferences('{"name":')).toThrow()
})
