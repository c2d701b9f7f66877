// The warehouse server runs on a Python with its database packages; the app finds it by a link in the server's folder.
import { spawnSync } from 'node:child_process'
import { existsSync, lstatSync, mkdirSync, readlinkSync, rmSync, symlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { findCommand, installWithApt } from './system-tools.mjs'

const APT_PACKAGES = ['python3-psycopg', 'python3-cryptography', 'python3-yaml']
/** Through a link, the Python of a virtual environment finds none of its packages. */
const CHECK = `
import sys, psycopg, cryptography, yaml
assert sys.version_info >= (3, 11) and sys.prefix == sys.base_prefix
print(sys.executable)`

function findPython() {
  const onPath = ['python3.11', 'python3'].map((name) => findCommand([name]))
  // The system's own first: another python3 on the path may lack the packages.
  for (const file of ['/usr/bin/python3.11', '/usr/bin/python3', ...onPath]) {
    // By its variables, a terminal may lend packages that the app has not.
    const { status, stdout } = file ? spawnSync(file, ['-E', '-c', CHECK], { encoding: 'utf8' }) : {}
    // pyenv's own `python3` is another one in each project.
    if (status === 0) return stdout.trim()
  }
  return undefined
}

/** Earlier versions also linked what only works in some folders, or nowhere. */
function isUsable(link) {
  // Where the app's folder was copied, a file may stand in its place.
  if (!existsSync(link) || !lstatSync(link).isSymbolicLink()) return false
  const python = readlinkSync(link)
  return !python.includes('/shims/') && !existsSync(join(dirname(python), '..', 'pyvenv.cfg'))
}

/** `uv` brings a Python and the packages along, where the system's own is too old or lets nobody install any. */
function howToInstall(isSystemPythonTooOld) {
  if (process.platform === 'darwin') return 'brew install uv'
  return findCommand(['apt-get']) && !isSystemPythonTooOld
    ? `sudo apt-get install -y ${APT_PACKAGES.join(' ')}`
    : 'curl -LsSf https://astral.sh/uv/install.sh | sh'
}

export function linkWarehousePython(root) {
  const server = join(root, 'resources', 'tavrel-mcp-server')
  const link = join(server, 'python-runtime', 'cpython-3.11.system', 'bin', 'python3')
  // On Windows links need rights that users lack; there `uv` starts the server.
  if (process.platform === 'win32' || isUsable(link)) return
  rmSync(link, { force: true })
  let python = findPython()
  const isInstalled = !python && installWithApt(APT_PACKAGES)
  if (isInstalled) python = findPython()
  if (!python) {
    console.error(
      `Queries on databases need some Python packages. Please run:\n\n  ${howToInstall(isInstalled)}\n`,
    )
    return
  }
  mkdirSync(join(server, 'lib'), { recursive: true })
  mkdirSync(dirname(link), { recursive: true })
  symlinkSync(python, link)
}
