/**
 * For programs of the desktop that read and write paths. Without a locale in UTF-8, as on many a remote desktop, the
 * browser loses what pages stored in a folder with other letters than English ones, and the file dialog gives "??".
 */
export function utf8Environment(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  const locale = LC_ALL || LC_CTYPE || LANG || ''
  return process.platform !== 'linux' || /utf-?8/i.test(locale)
    ? process.env
    : { ...process.env, LC_ALL: 'C.UTF-8' }
}
