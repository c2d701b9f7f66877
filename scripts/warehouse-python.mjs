// The warehouse server runs on a Python with its database packages; the app finds it by a link in the server's folder.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { findCommand, installWithApt } from './system-tools.mjs'

const CHECK = 'import sys, psycopg, cryptography, yaml; assert sys.version_info >= (3, 11)'

function findPython() {
  const onPath = ['python3.11', 'python3'].map((name) => findCommand([name]))
  // The system's own first: another python3 on the path may lack the packages.
  return ['/usr/bin/python3.11', '/usr/bin/python3', ...onPath].find(
    (file) => file && existsSync(file) && spawnSync(file, ['-c', CHECK], { stdio: 'ignore' }).status === 0,
  )
}

export function linkWarehousePython(root) {
  const server = join(root, 'resources', 'tavrel-mcp-server')
  const link = join(server, 'python-runtime', 'cpython-3.11.system', 'bin', 'python3')
  // On Windows links need rights that users lack; there `uv` starts the server.
  if (process.platform === 'win32' || existsSync(link)) return
  const python =
    findPython() ??
    (installWithApt(['python3-psycopg', 'python3-cryptography', 'python3-yaml']) ? findPython() : undefined)
  if (!python) {
    console.error('Queries on databases need uv, or Python 3.11 with psycopg 3, cryptography and PyYAML.')
    return
  }
  mkdirSync(join(server, 'lib'), { recursive: true })
  mkdirSync(dirname(link), { recursive: true })
  rmSync(link, { force: true })
  symlinkSync(python, link)
}
