/*
 * Brings a bundle into the workspace: sources first, then skills, then automations. The bundle is
 * checked as a whole before anything is written, and after that each source or skill succeeds or
 * fails alone, while the automations go in together. Sources and skills share importFolder, which
 * builds the new folder beside its place and swaps it in by renaming. Each step notes its outcome
 * in the result of its kind, which the helpers fill in place.
 */
import type { BundleFile } from '../utils/bundle-file'
import type {
  ImportBucketResult,
  ResourceBundle,
  ResourceImportMode,
  ResourceImportResult,
  SkillEntry,
  SourceEntry,
} from './resource-types'
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { validateSourceConfig } from '../config/validation/validate-source'
import { getWorkspaceSkillsPath, getWorkspaceSourcesPath } from '../config/workspaces/workspace-paths'
import { isFolderName } from '../skills/skill-folders'
import { assertValidSourceSlug } from '../sources/source-slug'
import { restoreFiles } from '../utils/bundle-files'
import { importAutomations } from './import-automations'
import { emptyBucketResult } from './import-result'
import { validateResourceBundle } from './resource-bundle'
import { findWorkspaceSlug } from '../config/workspaces/find-workspace-slug'

/**
 * What the import needs from its caller. If the call fails, the source is replaced all the same
 * and a warning is added.
 */
export interface ResourceImportDeps {
  /** Called before a source is replaced. */
  clearSourceCredentials: (workspaceId: string, sourceSlug: string) => Promise<void>
}

/** Takes a bundle in, each resource by itself; one that is misshapen anywhere is refused whole. */
export async function importResources(
  rootPath: string,
  bundle: unknown,
  mode: ResourceImportMode,
  deps: ResourceImportDeps,
): Promise<ResourceImportResult> {
  // The cast to ResourceBundle further down relies on this check, so nothing may read the
  // resources before it.
  const errors = validateResourceBundle(bundle)
  if (errors.length > 0) {
    const failed = [{ id: '*', error: `Invalid bundle: ${errors.join('; ')}` }]
    // Called once for each kind, so that the three results share no lists and adding to one leaves
    // the others alone.
    const refused = () => ({ ...emptyBucketResult(), failed: [...failed] })
    return { sources: refused(), skills: refused(), automations: refused() }
  }
  const { sources, skills, automations } = (bundle as ResourceBundle).resources
  return {
    sources: await importSources(rootPath, sources ?? [], mode, deps),
    skills: await importSkills(rootPath, skills ?? [], mode),
    automations: automations?.length ? importAutomations(rootPath, automations, mode) : emptyBucketResult(),
  }
}

async function importSources(
  rootPath: string,
  entries: SourceEntry[],
  mode: ResourceImportMode,
  { clearSourceCredentials }: ResourceImportDeps,
): Promise<ImportBucketResult> {
  const result = emptyBucketResult()
  // The entries go one after another, and importFolder records a failure instead of throwing it,
  // so a bad source does not stop the next.
  for (const { slug, config, files } of entries) {
    await importFolder(getWorkspaceSourcesPath(rootPath), slug, mode, result, {
      // Last, so that no file of that name takes the place of what is checked here.
      files: [...files, toBundleFile('config.json', JSON.stringify(asUntested(config), null, 2))],
      // Throwing here marks the source as failed while its old folder and credentials are still
      // untouched.
      check() {
        assertValidSourceSlug(slug)
        const issues = validateSourceConfig(config).errors.map(({ path, message }) => `${path}: ${message}`)
        if (issues.length > 0) throw new Error(`Invalid source config: ${issues.join(', ')}`)
      },
      async beforeReplace() {
        try {
          // The old credentials belong to the source that is about to go. This runs only when
          // there is one to replace and the new files are already unpacked, so a bundle that fails
          // to unpack does not cost the user a sign-in.
          await clearSourceCredentials(findWorkspaceSlug(rootPath), slug)
        } catch (error) {
          result.warnings.push(`Source '${slug}': failed to clear credentials: ${String(error)}`)
        }
      },
    })
  }
  return result
}

async function importSkills(
  rootPath: string,
  entries: SkillEntry[],
  mode: ResourceImportMode,
): Promise<ImportBucketResult> {
  const result = emptyBucketResult()
  for (const { slug, files } of entries) {
    await importFolder(getWorkspaceSkillsPath(rootPath), slug, mode, result, { files })
  }
  return result
}

/**
 * What importFolder needs for one folder. It calls check before it creates anything, and
 * beforeReplace only if a folder of that name exists, just before that one is moved away.
 */
interface FolderContent {
  files: BundleFile[]
  check?: () => void
  beforeReplace?: () => Promise<void>
}

/** The new folder is whole before it takes the old one's place. */
async function importFolder(
  parent: string,
  slug: string,
  mode: ResourceImportMode,
  result: ImportBucketResult,
  { files, check, beforeReplace }: FolderContent,
): Promise<void> {
  // The random part keeps imports of the same slug apart. Both working folders lie in the same
  // parent as the target, so that a plain rename can swap them, and their leading dot keeps them
  // out of an export of everything.
  const suffix = `${slug}-${randomUUID().slice(0, 8)}`
  const created = join(parent, `.tmp-${suffix}`)
  const old = join(parent, `.old-${suffix}`)
  const target = join(parent, slug)
  try {
    // Up to here the paths are only text. Checked within the try, a bad slug becomes a failed
    // entry like other errors.
    if (!isFolderName(slug)) throw new Error(`Invalid slug: ${JSON.stringify(slug)}`)
    const isPresent = existsSync(target)
    if (isPresent && mode === 'skip') {
      result.skipped.push(slug)
      return
    }
    check?.()
    mkdirSync(created, { recursive: true })
    await restoreFiles(created, files)
    // The old folder is moved rather than deleted, so that it can come back if the next rename
    // fails.
    if (isPresent) {
      await beforeReplace?.()
      renameSync(target, old)
    }
    try {
      renameSync(created, target)
    } catch (error) {
      // Puts the old folder back, then passes the error on so that the entry still counts as
      // failed.
      if (isPresent) renameSync(old, target)
      throw error
    }
    result.imported.push(slug)
    // Only after the entry is noted as imported, since a leftover folder is worth a warning but
    // does not undo the import.
    removeOld(old, slug, result)
  } catch (error) {
    result.failed.push({ id: slug, error: errorText(error) })
  } finally {
    // After a success the folder has been renamed and force makes its absence no error; after a
    // failure this clears the half-built one. The slug is checked again because an invalid one
    // also arrives here, and nothing may be deleted at a path made from it.
    if (isFolderName(slug)) rmSync(created, { recursive: true, force: true })
  }
}

function removeOld(folder: string, slug: string, { warnings }: ImportBucketResult): void {
  try {
    // With force, a newly added entry, which has no old folder, passes without an error.
    rmSync(folder, { recursive: true, force: true })
  } catch (error) {
    warnings.push(`'${slug}' was imported, but ${folder} could not be removed: ${errorText(error)}`)
  }
}

/** To look at a source that came from elsewhere must not start its program. */
function asUntested(config: unknown): unknown {
  const isProgram = isRecord(config) && isRecord(config.mcp) && config.mcp.transport === 'stdio'
  // "needs_auth" is kept, so the source goes on asking for its sign-in. In other cases a copy with
  // the new status is made and the bundle's own config stays as it was.
  return isProgram && config.connectionStatus !== 'needs_auth'
    ? { ...config, connectionStatus: 'untested' }
    : config
}

function toBundleFile(relativePath: string, text: string): BundleFile {
  const content = Buffer.from(text)
  // The size is that of the bytes, not of the text or its base64 form: "é" counts as 2.
  return { relativePath, contentBase64: content.toString('base64'), size: content.length }
}
