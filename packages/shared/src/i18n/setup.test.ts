/*
 * Runs the setup as the main process does, without plugins, and as a page does, with a language
 * detector over a stubbed window and navigator. The setup works only once per instance, so each
 * test loads the modules afresh and gets an instance that is not yet initialized.
 */
import LanguageDetector from 'i18next-browser-languagedetector'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'

const loadSetup = async (): Promise<typeof import('./setup')> => {
  vi.resetModules()
  return import('./setup')
}

beforeEach(() => vi.unstubAllGlobals())
afterEach(() => vi.unstubAllGlobals())
// The next test of this process would find a page's language without its page.
afterAll(() => void vi.resetModules())

test('without a language the texts are English, and the language can change', async () => {
  const { getDateLocale, i18n, setupI18n } = await loadSetup()
  const ignored = { type: '3rdParty' as const, init: vi.fn() }
  setupI18n()
  // The second call returns before it looks at its plugins.
  expect(setupI18n([ignored])).toBe(i18n)
  expect(ignored.init).not.toHaveBeenCalled()
  expect([i18n.t('common.save'), getDateLocale()]).toEqual(['Save', 'en-US'])
  expect([0, 1, 2].map((count) => i18n.t('chat.filesCount', { count }))).toEqual([
    '0 files',
    '1 file',
    '2 files',
  ])
  expect(i18n.t('menu.quitRozavUvorar')).toBe('Quit Tavrel Data Dadud')
  expect(i18n.t('chat.clickToOpen', { name: '<a> & b' })).toBe('Click to open <a> & b')
  // The dot and the colon stay part of the key; an unknown key gives the default text.
  expect(i18n.t('nowhere.to: be found', 'Here')).toBe('Here')

  await i18n.changeLanguage('pl')
  // Polish takes another form for each of these counts: one, few and many.
  expect([1, 3, 5].map((count) => i18n.t('chat.filesCount', { count }))).toEqual([
    '1 plik',
    '3 pliki',
    '5 plików',
  ])
  await i18n.changeLanguage('zh-Hans')
  // Chinese has no singular form, so even a count of 1 takes the text for 'other'.
  expect([i18n.t('chat.filesCount', { count: 1 }), getDateLocale()]).toEqual(['1 个文件', 'zh-CN'])
  await i18n.changeLanguage('fr')
  expect([i18n.t('common.save'), getDateLocale()]).toEqual(['Save', 'en-US'])
})

test.each([
  ['nothing stored', null, ['de', 'en'], 'de'],
  ['another language stored', 'ja', ['de'], 'ja'],
  ['an unknown language stored', 'xx', ['hu'], 'hu'],
  ['a variant by region', null, ['zh-CN'], 'zh-Hans'],
  ['an exact match after a variant', null, ['en-GB', 'es'], 'es'],
  ['no language that we speak', null, ['fr'], 'en'],
])('a page with %s', async (_case, stored, languages, expected) => {
  const storage = new Map<string, string>(stored ? [['i18nextLng', stored]] : [])
  const localStorage = {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
    removeItem: (key: string) => storage.delete(key),
  }
  // The globals must stand before the setup runs, since the detector reads them while the instance
  // is initialized.
  vi.stubGlobal('window', { localStorage })
  vi.stubGlobal('navigator', { languages })
  const { setupI18n } = await loadSetup()
  const i18n = setupI18n([new LanguageDetector()])
  // The language that was settled on is also written back: a stored 'xx' is replaced by 'hu'.
  expect([i18n.resolvedLanguage, storage.get('i18nextLng')]).toEqual([expected, expected])
})
