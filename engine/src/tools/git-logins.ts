// Many reach a repository by a token in its address, which git keeps in its settings.

export const isGitConfig = (path: string): boolean => /\.git([\\/](.+[\\/])?)?config$/.test(path)

export const HIDDEN_LOGIN = '://***@'

export const hideLogins = (text: string): string =>
  text.replace(/\b(https?):\/\/[^\s/@]+@/g, `$1${HIDDEN_LOGIN}`)
