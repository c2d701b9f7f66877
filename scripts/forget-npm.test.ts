/*
 * Runs a real `npm start` whose script prints its environment, and checks that forgetNpm turns
 * this back into exactly what npm was given. It does so once from the app's folder and once from
 * its parent with --prefix.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { forgetNpm } from './forget-npm.mjs'

test.each([
  ['npm start', []],
  ['npm --prefix … start', ['--prefix', 'app']],
])('what %s adds to the environment goes again, and what the user has set stays', (_, place) => {
  const root = join(homedir(), 'app')
  mkdirSync(root, { recursive: true })
  const print = 'node -p "JSON.stringify(process.env)"'
  writeFileSync(join(root, 'package.json'), JSON.stringify({ scripts: { start: print } }))
  writeFileSync(
    join(homedir(), '.npmrc'),
    '\uFEFFregistry=https://company.example/\nsave-exact = true\nomit[]=dev\n',
  )
  // The first folder ends in node_modules/.bin too, but lies outside the app, so it has to
  // survive.
  const PATH = ['/mine/node_modules/.bin', dirname(process.execPath), '/usr/bin', '/bin'].join(':')
  const own = { PATH, HOME: homedir(), EDITOR: 'vi', npm_config_tag: 'next' }
  const run = { cwd: place.length > 0 ? homedir() : root, env: own, encoding: 'utf8' } as const
  const env = JSON.parse(execFileSync('npm', [...place, 'start', '--silent'], run)) as NodeJS.ProcessEnv
  // Proves that npm did pass on the settings of the .npmrc, without which the last check would
  // show less.
  expect(env).toMatchObject({
    npm_config_registry: 'https://company.example/',
    npm_config_save_exact: 'true',
  })
  forgetNpm(root, env)
  // The shell's own.
  for (const name of ['PWD', 'OLDPWD', 'SHLVL', '_']) delete env[name]
  expect(env).toEqual(own)
})
