/** Of an architecture: its name for the kernel, and the numbers of the system calls `socket` and `socketpair`. */
const ARCHITECTURES: Partial<Record<NodeJS.Architecture, [name: number, socket: number, pair: number]>> = {
  x64: [0xc000003e, 41, 53],
  arm64: [0xc00000b7, 198, 199],
}

const LOAD = 0x20
const AND = 0x54
const JUMP_IF_EQUAL = 0x15
const JUMP_IF_AT_LEAST = 0x35
const RETURN = 0x06

/** Where the kernel puts what a program asks for. */
const CALL = 0
const ARCHITECTURE = 4
const FIRST_ARGUMENT = 16
const SECOND_ARGUMENT = 24

const OTHER_NUMBERING = 0x40000000
const IO_URING_SETUP = 425
const AF_UNIX = 1
const SOCK_STREAM = 1
const ALLOW = 0x7fff0000
const FAIL_WITH_EPERM = 0x00050001

/**
 * A program for the kernel that keeps a script from local sockets, wherever they lie: what listens there, as a terminal
 * or the screen does, starts programs outside. Connected pairs stay, which programs use among themselves. Undefined for
 * an architecture that is not known.
 */
export function buildSocketFilter(architecture: NodeJS.Architecture = process.arch): Buffer | undefined {
  const known = ARCHITECTURES[architecture]
  if (!known) return undefined
  const [name, socket, pair] = known
  // Operation, value, and how many steps to skip when a comparison holds or fails.
  const steps: [operation: number, value: number, ifTrue?: number, ifFalse?: number][] = [
    [LOAD, ARCHITECTURE],
    [JUMP_IF_EQUAL, name, 0, 12],
    [LOAD, CALL],
    [JUMP_IF_AT_LEAST, OTHER_NUMBERING, 10],
    [JUMP_IF_EQUAL, IO_URING_SETUP, 9],
    [JUMP_IF_EQUAL, socket, 2],
    [JUMP_IF_EQUAL, pair, 3],
    [RETURN, ALLOW],
    [LOAD, FIRST_ARGUMENT],
    [JUMP_IF_EQUAL, AF_UNIX, 4, 3],
    [LOAD, SECOND_ARGUMENT],
    [AND, 0xf],
    [JUMP_IF_EQUAL, SOCK_STREAM, 0, 1],
    [RETURN, ALLOW],
    [RETURN, FAIL_WITH_EPERM],
  ]
  const program = Buffer.alloc(steps.length * 8)
  for (const [i, [operation, value, ifTrue = 0, ifFalse = 0]] of steps.entries()) {
    program.writeUInt16LE(operation, i * 8)
    program.writeUInt8(ifTrue, i * 8 + 2)
    program.writeUInt8(ifFalse, i * 8 + 3)
    program.writeUInt32LE(value, i * 8 + 4)
  }
  return program
}
