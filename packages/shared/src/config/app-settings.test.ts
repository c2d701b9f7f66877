/*
 * Writes settings to a configuration on disk and reads them back. Each test gets a folder of its
 * own through `LUMET_CONFIG_DIR`, with an empty configuration in it, because the setters store
 * nothing where there is none.
 */
import { existsSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  clearGitBashPath,
  getBrowserToolEnabled,
  getGitBashPath,
  getNetworkProxySettings,
  getPetSize,
  getServerConfig,
  getSpellCheck,
  onBrowserToolEnabledChanged,
  setBrowserToolEnabled,
  setGitBashPath,
  setNetworkProxySettings,
  setPetSize,
  setServerConfig,
  setSpellCheck,
} from './app-settings'
import { createEmptyConfig, getConfigPath, loadStoredConfig, saveConfig } from './global-config'

beforeEach(() => {
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'settings-'))
  saveConfig(createEmptyConfig())
})

test('a setting has its default until it is stored', () => {
  expect([getSpellCheck(), getBrowserToolEnabled(), getGitBashPath()]).toEqual([false, true, undefined])
  expect(getServerConfig()).toEqual({ enabled: false, port: 9100 })
  setSpellCheck(true)
  setBrowserToolEnabled(false)
  setGitBashPath('C:\\bash.exe')
  setServerConfig({ enabled: true, port: 9200, token: 't' })
  setPetSize(1000)
  expect([getSpellCheck(), getBrowserToolEnabled(), getGitBashPath()]).toEqual([true, false, 'C:\\bash.exe'])
  expect(getServerConfig()).toEqual({ enabled: true, port: 9200, token: 't' })
  // The size of 1000 was brought down to the largest one allowed before it was stored.
  expect(getPetSize()).toBe(240)
  clearGitBashPath()
  expect(getGitBashPath()).toBeUndefined()
})

test('a proxy that is switched off keeps its addresses', () => {
  // The list is typed with full-width punctuation, as some keyboards produce it. Every separator
  // becomes a comma, while the colon and the full stops inside an entry take their plain form.
  const off = { enabled: false, httpProxy: 'http://p:1', noProxy: 'a.cn，b.cn：80；10。0。0。1、c' }
  setNetworkProxySettings(off)
  expect(getNetworkProxySettings()).toEqual({ ...off, noProxy: 'a.cn,b.cn:80,10.0.0.1,c' })
  // Blank addresses count as none. Switched off and without addresses, the settings hold nothing
  // worth keeping, so the whole field goes.
  setNetworkProxySettings({ enabled: false, httpProxy: ' ', noProxy: '' })
  expect(loadStoredConfig()).not.toHaveProperty('networkProxy')
})

test('whoever keeps tool sets hears of the browser tool, but not when nothing was stored', () => {
  const listener = vi.fn()
  const stop = onBrowserToolEnabledChanged(listener)
  setBrowserToolEnabled(false)
  // This folder has no configuration: the second call must neither reach the listener nor create
  // the file.
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'settings-'))
  setBrowserToolEnabled(false)
  stop()
  expect(listener).toHaveBeenCalledTimes(1)
  expect(existsSync(getConfigPath())).toBe(false)
})
