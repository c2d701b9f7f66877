/*
 * Types the export of a workspace's resources and their import into one. The bundle comes in as
 * `unknown`, so the importing side has to check its shape before reading it.
 */
import type {
  ExportResourcesOptions,
  ExportResult,
  ResourceImportMode,
  ResourceImportResult,
} from '../../resources/resource-types'
import { call } from '../contract'

export const RESOURCES = {
  exportResources:
    call<(workspaceId: string, options: ExportResourcesOptions) => Promise<ExportResult>>('resources:export'),
  importResources:
    call<(workspaceId: string, bundle: unknown, mode: ResourceImportMode) => Promise<ResourceImportResult>>(
      'resources:import',
    ),
}
