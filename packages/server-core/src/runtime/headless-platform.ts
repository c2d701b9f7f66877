/*
 * Fills the platform services from the environment as it stands at the moment of the call, so that
 * a server can run where its host brings no platform of its own.
 */
import { join } from 'node:path'
import { createConsoleLogger, isDebugRun } from './console-logger'
import { headlessImageProcessor } from './headless-images'
import type { PlatformServices } from './platform-services'

/** The platform services of a server without windows, as the environment sets them. */
export function createHeadlessPlatform(options: { appVersion?: string } = {}): PlatformServices {
  // An empty variable counts as one that is not set, since the fallbacks below use `||`.
  const { LUMET_APP_ROOT, LUMET_RESOURCES_PATH, LUMET_IS_PACKAGED, LUMET_VERSION } = process.env
  const logger = createConsoleLogger()
  return {
    appRootPath: LUMET_APP_ROOT || process.cwd(),
    resourcesPath: LUMET_RESOURCES_PATH || join(process.cwd(), 'resources'),
    isPackaged: LUMET_IS_PACKAGED === 'true',
    appVersion: LUMET_VERSION || options.appVersion || '0.0.0-dev',
    imageProcessor: headlessImageProcessor,
    logger,
    isDebugMode: isDebugRun(),
    captureError: (error) => logger.error('[captureError]', error),
  }
}
