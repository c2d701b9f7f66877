import { closeSync, openSync, readFileSync, writeSync } from 'node:fs'

const NAME = 'LUMET_SERVER_TOKEN'

/**
 * Gives the token that was set for the server, and takes it out of the environment: what the server starts would inherit
 * it, and on Linux every program of this user could read it in `/proc`.
 */
export function takeServerToken(): string | undefined {
  const token = process.env[NAME]
  if (token && process.platform === 'linux') {
    try {
      eraseFromMemory(token)
    } catch {
      // Some systems let nobody write there.
    }
  }
  delete process.env[NAME]
  return token
}

/** The system goes on showing the memory in which a program found its environment, whatever became of the variables. */
function eraseFromMemory(token: string): void {
  const place = readFileSync('/proc/self/environ').indexOf(`${NAME}=${token}\0`)
  // The name of the program, in brackets, may hold blanks itself.
  const fields = readFileSync('/proc/self/stat', 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ')
  const start = Number(fields[47])
  if (place < 0 || !start) return
  const memory = openSync('/proc/self/mem', 'r+')
  try {
    const length = Buffer.byteLength(token)
    writeSync(memory, Buffer.alloc(length, '*'), 0, length, start + place + NAME.length + 1)
  } finally {
    closeSync(memory)
  }
}
