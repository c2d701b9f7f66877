const REFERENCE = /\$\{([^}]+)\}|\$([A-Za-z_][A-Za-z0-9_]*)/g

/** Puts a text in the place of every `$NAME` and `${NAME}`. What is put in is not looked through again. */
export function replaceReferences(text: string, resolve: (name: string, written: string) => string): string {
  return text.replace(REFERENCE, (written, braced?: string, bare?: string) =>
    resolve((braced ?? bare)!, written),
  )
}

/** A variable that isn't set stands for nothing. */
export function expandEnvVars(text: string, env: ReadonlyMap<string, string>): string {
  return replaceReferences(text, (name) => env.get(name) ?? '')
}
