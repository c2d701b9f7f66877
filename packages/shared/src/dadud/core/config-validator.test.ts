/*
 * Runs the validator and the path processor on small inputs and compares the readable results.
 * Contents go through validateContent and formatErrors together, so each row checks the choice by
 * extension, the findings and their layout at once.
 */
import { expect, test } from 'vitest'
import { ConfigValidator } from './config-validator'
import { PathProcessor } from './path-processor'

const validator = new ConfigValidator()

test.each([
  ['a.json', '{}', ''],
  ['a.JSON', '{\n"a": 1,\n  x}', /^Errors:\n {2}- .*\(line 3, column 3\)$/],
  ['a.toml', '# a\n[x] # y\nlist = [\n1\n]', /malformed section header: \[x\] # y\n.*Line 4: Missing '='/],
  ['a.yml', 'a:\nb:\n  c: 1\n\td: 2', /^Warnings:\n.*Line 1: Mapping key 'a:' has.*\n.*Line 4: Uses tab/],
  ['a.md', '{', ''],
])('%s with %j: %s', (path, content, report) => {
  // toEqual accepts a plain string as well as a matcher, so exact reports and patterns share one
  // assertion.
  expect(validator.formatErrors(validator.validateContent(path, content))).toEqual(
    typeof report === 'string' ? report : expect.stringMatching(report),
  )
})

test('configuration files are known by their places and names', () => {
  const paths = new PathProcessor({ homeDir: '/home/ann' })
  // Only a tilde that stands alone or before a slash is expanded.
  expect(['~', '~/a', '~ann', '$HOME/a'].map((path) => paths.expandTilde(path))).toEqual([
    '/home/ann',
    '/home/ann/a',
    '~ann',
    '$HOME/a',
  ])
  const app = '~/.lumet-dadud'
  const configs = [
    `${app}/config.json`,
    `${app}/workspaces/a/permissions.json`,
    '/x/Cargo.toml',
    '/x/.env.local',
  ]
  expect(configs.every((path) => paths.isConfigFile(path))).toBe(true)
  expect([`${app}/README.md`, '/x/settings.json'].some((path) => paths.isConfigFile(path))).toBe(false)
  expect(['.envrc', '.env.json', 'README.MD', 'Makefile'].map((path) => paths.getConfigType(path))).toEqual([
    'env',
    'json',
    'md',
    undefined,
  ])
  expect(validator.isLumetDadudConfig(`${app}/workspaces/a/labels/config.json`)).toBe(true)
  expect(validator.isLumetDadudConfig('/work/a/permissions.json')).toBe(false)
})
