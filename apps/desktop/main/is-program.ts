import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import { extname } from 'node:path'

/** Programs, installers, launchers, and scripts that their system runs instead of showing them. */
const PROGRAMS = {
  win32:
    'exe com bat cmd msi msix appx msp scr pif cpl msc ps1 psm1 vbs vbe js jse wsf wsh hta reg lnk url scf jar application appref-ms gadget py pyw pyc pyz pyzw',
  darwin: 'app command tool pkg mpkg terminal workflow action scpt applescript jar fileloc inetloc webloc',
  linux: 'desktop appimage run bin deb rpm flatpakref flatpakrepo snap jar exe msi',
}

/** Whether the system would run the file when it is opened. */
export async function isProgram(
  path: string,
  platform: NodeJS.Platform = process.platform,
): Promise<boolean> {
  const programs = PROGRAMS[platform as keyof typeof PROGRAMS] ?? PROGRAMS.linux
  const extension = extname(path).slice(1).toLowerCase()
  if (extension) return programs.split(' ').includes(extension)
  if (platform === 'win32') return false
  const isFile = await stat(path).then(
    (found) => found.isFile(),
    () => false,
  )
  return (
    isFile &&
    access(path, constants.X_OK).then(
      () => true,
      () => false,
    )
  )
}
