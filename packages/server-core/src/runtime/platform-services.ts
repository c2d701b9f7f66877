import type { LogLevel } from '@lumet/core/scoped-logger'

/** Takes any values, which together form one line. */
export type PlatformLogger = Record<LogLevel, (...values: unknown[]) => void>

export interface ImageProcessOptions {
  /** The box that the image is fitted to. */
  resize?: { width: number; height: number }
  /** "inside", the default, keeps the proportions. */
  fit?: 'inside' | 'fill'
  /** PNG unless it says "jpeg". */
  format?: 'jpeg' | 'png'
  /** Of a JPEG; 90 when left out. */
  quality?: number
}

export interface ImageProcessor {
  /** Null for bytes that are no image. Scans may hold several pages, and photos may lie on a side until they are shown. */
  getMetadata(
    bytes: Uint8Array,
  ): Promise<{ width: number; height: number; pages?: number; isTurned?: boolean } | null>
  /** Takes a file's path or an image's bytes, and fails when they are no image. */
  process(input: string | Uint8Array, options?: ImageProcessOptions): Promise<Buffer>
}

/** What the server core needs of its host. A host without windows leaves the optional functions out. */
export interface PlatformServices {
  appRootPath: string
  resourcesPath: string
  isPackaged: boolean
  appVersion: string
  openExternal?: (url: string) => Promise<void>
  openPath?: (path: string) => Promise<void>
  showItemInFolder?: (path: string) => void
  quit?: () => void
  systemDarkMode?: () => boolean
  imageProcessor: ImageProcessor
  logger: PlatformLogger
  isDebugMode: boolean
  getLogFilePath?: () => string | undefined
  captureError?: (error: Error) => void
}
