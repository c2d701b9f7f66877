/*
 * Tells whether the C++ runtime library lies in a system folder of Windows and, if not, gives a
 * message and the installer that fits the processor. Other platforms count as installed.
 */
import { existsSync } from 'node:fs'
import { win32 } from 'node:path'

const DOWNLOADS = 'https://aka.ms/vs/17/release'

export interface VCRedistCheck {
  installed: boolean
  message: string
  /** Only when it is missing. */
  downloadUrl?: string
}

/** On Windows, tools that convert documents need the runtime library of C++. */
export function checkVCRedistInstalled(): VCRedistCheck {
  if (process.platform !== 'win32') return { installed: true, message: 'Not applicable on this platform' }
  const systemRoot = process.env.SystemRoot || 'C:\\Windows'
  // System32 is looked at before SysWOW64; one hit is enough, and the message names the first.
  const library = ['System32', 'SysWOW64']
    .map((folder) => win32.join(systemRoot, folder, 'vcruntime140.dll'))
    .find((path) => existsSync(path))
  if (library) return { installed: true, message: `Found vcruntime140.dll at ${library}` }
  const downloadUrl = getVCRedistDownloadUrl()
  const message = `Microsoft Visual C++ Redistributable is not installed. Document conversion tools (PDF, PPTX, DOCX, XLSX) will not work correctly. Please install it from: ${downloadUrl}`
  return { installed: false, message, downloadUrl }
}

function getVCRedistDownloadUrl(): string {
  // On arm64 the file is vc_redist.arm64.exe, on other architectures vc_redist.x64.exe.
  return `${DOWNLOADS}/vc_redist.${process.arch === 'arm64' ? 'arm64' : 'x64'}.exe`
}
