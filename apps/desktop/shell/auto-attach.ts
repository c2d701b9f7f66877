/** What of a browser's news is to reach us, each held until it is told to go on. */
export const attachTo = (...types: string[]) => ({
  autoAttach: true,
  waitForDebuggerOnStart: true,
  flatten: true,
  filter: types.map((type) => ({ type })),
})

const SCRIPTS = ['worklet', 'worker', 'shared_worker']

/** Scripts wait for the debugger all the same, without anybody to let them go on. */
export const WITHIN_PAGE = attachTo('iframe', ...SCRIPTS)

/** Runs beside a page and shows nothing: it needs no more than to go on. */
export const isScriptTarget = ({ type }: { type: string }): boolean => SCRIPTS.includes(type)
