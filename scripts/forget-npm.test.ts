import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { forgetNpm } from './forget-npm.mjs'

test('what npm start adds to the environment goes again, and what the user has set stays', () => {
  const root = join(homedir(), 'app')
  mkdirSync(root)
  const print = 'node -p "JSON.stringify(process.env)"'
  writeFileSync(join(root, 'package.json'), JSON.stringify({ scripts: { start: print } }))
  writeFileSync(join(homedir(), '.npmrc'), 'registry=https://company.example/\nsave-exact = true\n')
  const PATH = ['/mine/node_modules/.bin', dirname(process.execPath), '/usr/bin', '/bin'].join(':')
  const own = { PATH, HOME: homedir(), EDITOR: 'vi', npm_config_tag: 'next' }
  const run = { cwd: root, env: own, encoding: 'utf8' } as const
  const env = JSON.parse(execFileSync('npm', ['start', '--silent'], run)) as NodeJS.ProcessEnv
  expect(env).toMatchObject({
    npm_config_registry: 'https://company.example/',
    npm_config_save_exact: 'true',
  })
  forgetNpm(root, env)
  // The shell's own.
  for (const name of ['PWD', 'OLDPWD', 'SHLVL', '_']) delete env[name]
  expect(env).toEqual(own)
})
