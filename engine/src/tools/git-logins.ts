// Many reach a repository by a token in its address, which git keeps in its settings.

export const isGitConfig = (path: string): boolean => /\.git([\\/](.+[\\/])?)?config$/.test(path)

export const HIDDEN_LOGIN = '://***@'

export const hideLogins = (text: string): string =>
  text.replace(/\b(https?):\/\/[^\s/@]+@/g, `$1${HIDDEN_LOGIN}`)

/** Whether a command has an address as it was shown. Run so, it would put the mark in place of the only login. */
export const hasHiddenLogin = (command: string): boolean => /:\/\/\*\*\*@\w/.test(command)
