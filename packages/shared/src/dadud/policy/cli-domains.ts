/*
 * Keeps one table of the workspace files that each namespace of the tool owns, and derives two
 * things from it. One is a list of regular expressions for calls of the tool that read, the other
 * is the text that turns a direct file access away. For the latter, a path is resolved, made
 * relative to the workspace and looked up in the table, where the first namespace with a matching
 * scope wins. A result of undefined means no objection from here, and a string is the message to
 * show instead.
 */
import { resolve } from 'node:path'
import { detectAppConfigFileType, detectConfigFileType } from '../../config/validation/config-file-kinds'
import { normalizePath } from '../../utils/paths'
import type { PermissionPattern } from './permission-file'

/** What a namespace of the app's command-line tool owns in a workspace, and how the tool is used for it. */
interface CliDomainPolicy {
  /** A folder with `/**`, or files, where `*` stands for a part of a name. */
  workspacePathScopes: string[]
  /** What shell commands may not touch either. */
  bashGuardPaths?: string[]
  /**
   * These are joined unescaped into a regular expression, and an action listed here matches the
   * read-only patterns with whatever arguments follow it.
   */
  readActions: string[]
  /**
   * Each begins with the namespace but without the tool's name, which the block message puts in
   * front.
   */
  quickExamples: string[]
}

const TOOL = 'lumet-dadud'

const THEME_FILES = ['config.json', 'theme.json', 'themes/*.json']
const PERMISSION_FILES = ['permissions.json', 'sources/*/permissions.json']
const AUTOMATION_FILES = ['automations.json', 'automations-history.jsonl']

const CLI_DOMAIN_POLICIES = {
  label: {
    workspacePathScopes: ['labels/**'],
    bashGuardPaths: ['labels/**'],
    readActions: ['list', 'get', 'auto-rule-list', 'auto-rule-validate'],
    quickExamples: [
      'label list',
      'label create --name "Bug" --color "accent"',
      `label update bug --json '{"name":"Bug Report"}'`,
    ],
  },
  source: {
    workspacePathScopes: ['sources/**'],
    readActions: ['list', 'get', 'validate', 'test', 'auth-help'],
    quickExamples: [
      'source list',
      'source get <slug>',
      'source update <slug> --json "{...}"',
      'source validate <slug>',
    ],
  },
  skill: {
    workspacePathScopes: ['skills/**'],
    readActions: ['list', 'get', 'validate', 'where'],
    quickExamples: [
      'skill list',
      'skill get <slug>',
      'skill update <slug> --json "{...}"',
      'skill validate <slug>',
    ],
  },
  automation: {
    workspacePathScopes: AUTOMATION_FILES,
    bashGuardPaths: AUTOMATION_FILES,
    readActions: ['list', 'get', 'validate', 'history', 'last-executed', 'test', 'lint'],
    quickExamples: [
      'automation list',
      'automation create --event UserPromptSubmit --prompt "Summarize this prompt"',
      'automation update <id> --json "{"enabled":false}"',
      'automation history <id> --limit 20',
      'automation validate',
    ],
  },
  permission: {
    workspacePathScopes: PERMISSION_FILES,
    bashGuardPaths: PERMISSION_FILES,
    readActions: ['list', 'get', 'validate'],
    quickExamples: [
      'permission list',
      'permission get --source linear',
      'permission add-mcp-pattern "list" --comment "All list ops" --source linear',
      'permission validate',
    ],
  },
  theme: {
    workspacePathScopes: THEME_FILES,
    bashGuardPaths: THEME_FILES,
    readActions: ['get', 'validate', 'list-presets', 'get-preset'],
    quickExamples: [
      'theme get',
      'theme list-presets',
      'theme set-color-theme nord',
      'theme set-workspace-color-theme default',
      'theme set-override --json "{"accent":"#3b82f6"}"',
    ],
  },
} satisfies Record<string, CliDomainPolicy>

/**
 * `satisfies` checks the table but keeps its literal keys, so that this is a union of the names
 * and not just string.
 */
type Namespace = keyof typeof CLI_DOMAIN_POLICIES
const DOMAINS = Object.entries(CLI_DOMAIN_POLICIES) as [Namespace, CliDomainPolicy][]

/** For permission files: the commands of the tool that only read. */
export function getLumetDadudReadOnlyBashPatterns(): Exclude<PermissionPattern, string>[] {
  const any = `(${DOMAINS.map(([namespace]) => namespace).join('|')})`
  // Each pattern is anchored at the start, and the bare forms at the end as well: `lumet-dadud
  // label` matches as help, while `lumet-dadud label delete bug` matches none of them.
  return [
    ...DOMAINS.map(([namespace, { readActions }]) => ({
      pattern: `^${TOOL}\\s+${namespace}\\s+(${readActions.join('|')})\\b`,
      comment: `${TOOL} ${namespace} read-only operations`,
    })),
    { pattern: `^${TOOL}\\s*$`, comment: `${TOOL} bare invocation (prints help)` },
    { pattern: `^${TOOL}\\s+${any}\\s*$`, comment: `${TOOL} entity help` },
    { pattern: `^${TOOL}\\s+${any}\\s+--help\\b`, comment: `${TOOL} entity help flags` },
    { pattern: `^${TOOL}\\s+--(help|version|discover)\\b`, comment: `${TOOL} global flags` },
  ]
}

/**
 * Gives undefined for what lies outside, and for the workspace folder itself. The slash at the end
 * of the root keeps `/work/app-old/x` from passing as part of `/work/app`. Resolving comes first,
 * so that `labels/../config.json` is judged as `config.json`.
 */
function getWorkspaceRelativePath(path: string, workspaceRoot: string, workingDirectory: string) {
  const root = `${normalizePath(resolve(workspaceRoot)).replace(/\/+$/, '')}/`
  const absolute = normalizePath(resolve(workingDirectory, path))
  return absolute.startsWith(root) ? absolute.slice(root.length) : undefined
}

function matchesPathScope(path: string, scope: string): boolean {
  if (scope.endsWith('/**')) return `${path}/`.startsWith(scope.slice(0, -2))
  const pattern = scope.split('*').map((piece) => piece.replaceAll('.', '\\.'))
  return new RegExp(`^${pattern.join('[^/]+')}$`).test(path)
}

function findNamespace(path: string, scopesOf: (policy: CliDomainPolicy) => string[] | undefined) {
  return DOMAINS.find(([, policy]) => scopesOf(policy)?.some((scope) => matchesPathScope(path, scope)))?.[0]
}

function buildCliDomainBlockMessage(namespace: Namespace, context: string): string {
  return [
    context,
    `Use \`${TOOL} ${namespace} ...\` instead.`,
    `Run \`${TOOL} ${namespace} --help\` for the full ${namespace} command reference.`,
    '',
    namespace === 'label' ? 'Quick examples:' : 'Examples:',
    ...CLI_DOMAIN_POLICIES[namespace].quickExamples.map((example) => `  ${TOOL} ${example}`),
  ].join('\n')
}

/** Sends an agent that would open the workspace's configuration itself to the command-line tool. */
export function getConfigCliRedirect(
  toolName: string,
  input: Record<string, unknown>,
  workspaceRoot: string,
  workingDirectory: string,
): string | undefined {
  if (toolName === 'Bash') return getConfigDomainBashRedirect(input, workspaceRoot, workingDirectory)
  const { file_path: path } = input
  if (!['Read', 'Write', 'Edit'].includes(toolName) || typeof path !== 'string' || !path) return undefined
  const relativePath = getWorkspaceRelativePath(path, workspaceRoot, workingDirectory)
  const owner = relativePath && findNamespace(relativePath, (policy) => policy.workspacePathScopes)
  // This stands before the exception for Read below, as labels are closed to reading too.
  if (owner === 'label')
    return buildCliDomainBlockMessage(owner, `Direct ${toolName} operations in labels/ are blocked.`)
  if (!owner || toolName === 'Read') return undefined
  // Owning the folder is not enough: where neither detector knows the file, the result is
  // undefined and the edit is not redirected.
  const file = detectConfigFileType(path, workspaceRoot) ?? detectAppConfigFileType(path)
  // A source's own permission file was found under `source`, whose scope comes first, but its
  // commands are those of `permission`.
  const namespace = file?.type === 'permissions' ? 'permission' : owner
  return file
    ? buildCliDomainBlockMessage(
        namespace,
        `Direct ${toolName} operations in ${file.displayFile} are blocked.`,
      )
    : undefined
}

const USES_TOOL = new RegExp(`^${TOOL}\\s+(label|automation|source|skill)\\b`)

/**
 * Works on the text of the command without parsing it as a shell would: each piece that looks like
 * a path is resolved against the working directory, and the first one that a guard path covers
 * decides the message.
 */
function getConfigDomainBashRedirect(
  { command }: Record<string, unknown>,
  workspaceRoot: string,
  workingDirectory: string,
): string | undefined {
  if (typeof command !== 'string' || USES_TOOL.test(command.trim())) return undefined
  // Quoted text stays one token, blanks included, and bare text also ends at operators: `cat
  // labels/a.json>out` gives `cat`, `labels/a.json` and `out`.
  const tokens = [...command.matchAll(/'([^']*)'|"([^"]*)"|([^\s'";|&()<>]+)/g)].map((match) =>
    (match[1] ?? match[2] ?? match[3] ?? '').trim(),
  )
  for (const token of tokens) {
    // Plain words are passed over, or else `echo labels`, run in the workspace folder, would count
    // as access to that folder. A name such as `theme.json` needs no slash to be looked at.
    if (!/[/\\]|\.jsonl?$/.test(token)) continue
    const path = getWorkspaceRelativePath(token, workspaceRoot, workingDirectory)
    const namespace = path && findNamespace(path, (policy) => policy.bashGuardPaths)
    if (!namespace) continue
    const context =
      namespace === 'label'
        ? 'Direct Bash operations targeting the workspace labels/ folder are blocked.'
        : `Direct Bash operations targeting \`${path}\` are blocked.`
    return buildCliDomainBlockMessage(namespace, context)
  }
  return undefined
}
