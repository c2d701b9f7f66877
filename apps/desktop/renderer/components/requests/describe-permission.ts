import { EXPORT_TOOL, formatToolInput, type PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { getSessionToolConsent } from '@lumet/shared/dadud/session-tools'

export interface PermissionDescription {
  /** Keys of texts: what the agent wants, and what it means to allow it always, where that is possible. */
  wants: string
  alwaysHint?: string
  detail?: string
  /** Where a command runs, if not in the session's working folder. */
  directory?: string
  /** What exactly is run, changed or sent. */
  subject?: string
  /** In Markdown. */
  plan?: string
}

const WANTS: Partial<Record<PermissionRequest['type'], string>> = {
  bash: 'permission.wantsCommand',
  file_write: 'permission.wantsFile',
  api_mutation: 'permission.wantsWeb',
}

/** What it means differs: a command is agreed to alone, a change of a file for all files, a page for its whole site. */
const ALWAYS: Partial<Record<PermissionRequest['type'], string>> = {
  bash: 'permission.alwaysAllowHint',
  file_write: 'permission.alwaysAllowPlanHint',
  api_mutation: 'permission.alwaysAllowSiteHint',
}

export function describePermission(request: PermissionRequest): PermissionDescription {
  const { type, toolName, description, command, directory, impact, toolInput = {} } = request
  if (toolName === 'ExitPlanMode') {
    const plan = typeof toolInput.plan === 'string' ? toolInput.plan : (impact ?? description)
    return { wants: 'permission.wantsPlan', alwaysHint: 'permission.alwaysAllowPlanHint', plan }
  }
  // Of a file or an address, the description is the name.
  const isNamed = type === 'file_write' || type === 'api_mutation'
  // Of an API's one tool, the engine names the call, and "always" covers only such calls. Nor does it cover what an export
  // replaces, or writes outside the folder.
  const isWhole = description === toolName && toolName !== EXPORT_TOOL
  // What another tool is given may hold more than a command.
  const subject = formatToolInput(toolInput) || (command ?? (isNamed ? description : impact))
  const isAskedEachTime = getSessionToolConsent(toolName, toolInput) === 'ask'
  const toolHint = isWhole ? 'permission.alwaysAllowToolHint' : 'permission.alwaysAllowOtherHint'
  return {
    wants: WANTS[type] ?? 'permission.wantsTool',
    alwaysHint: isAskedEachTime ? undefined : (ALWAYS[type] ?? toolHint),
    detail: description === subject || description === toolName ? undefined : description,
    directory,
    subject,
  }
}
