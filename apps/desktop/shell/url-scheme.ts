import { execFile } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

export interface DesktopEntry {
  /** The entry's file name, without ending. */
  id: string
  name: string
  iconFile: string
  /** The command line that starts the app. */
  command: string[]
}

/** Makes the desktop open the scheme's addresses with the app, for this user. */
export async function registerUrlScheme(scheme: string, entry: DesktopEntry): Promise<void> {
  // Elsewhere the installed app's own description names its schemes.
  if (process.platform !== 'linux') return
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const type = `x-scheme-handler/${scheme}`
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, `${entry.id}.desktop`), desktopFile(entry, type))
  await promisify(execFile)('xdg-mime', ['default', `${entry.id}.desktop`, type])
}

function desktopFile({ id, name, iconFile, command }: DesktopEntry, type: string): string {
  return `[Desktop Entry]
Type=Application
Name=${name}
Exec=${command.map(quote).join(' ')} %u
Icon=${iconFile}
StartupWMClass=${id}
MimeType=${type};
NoDisplay=true
`
}

/** As the format asks: quoted where need be, and then escaped once more as any text value. */
function quote(word: string): string {
  // Plain desktops open links with a script that knows no quotes.
  if (/^[\w./+@:=,-]+$/.test(word)) return word
  const quoted = `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`
  return quoted.replaceAll('\\', '\\\\')
}
