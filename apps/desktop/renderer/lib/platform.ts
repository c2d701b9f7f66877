// Told once, when the page loads.
const name = globalThis.navigator?.platform?.toLowerCase() ?? ''

export const isMac = name.includes('mac')
export const isWindows = name.includes('win')
export const isLinux = name.includes('linux')
export const PATH_SEP = isWindows ? '\\' : '/'

/** Where the finger is the main pointer, a focused field raises a keyboard on the screen. Not so on a laptop that can be touched, too. */
export const isTouchDevice = (): boolean => matchMedia('(pointer: coarse)').matches
