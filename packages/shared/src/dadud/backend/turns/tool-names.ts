const NAME_BY_ENGINE_TOOL: Record<string, string> = {
  read_file: 'Read',
  read_many_files: 'Read',
  write_file: 'Write',
  edit: 'Edit',
  replace: 'Edit',
  list_directory: 'LS',
  glob: 'Glob',
  file_search: 'Glob',
  search_file_content: 'Grep',
  grep: 'Grep',
  content_search: 'Grep',
  run_shell_command: 'Bash',
  shell: 'Bash',
  web_fetch: 'WebFetch',
  todo_write: 'TodoWrite',
  exit_plan_mode: 'ExitPlanMode',
}

const NAME_BY_KIND: Record<string, string> = {
  read: 'Read',
  edit: 'Edit',
  delete: 'Edit',
  move: 'Edit',
  search: 'Grep',
  execute: 'Bash',
  fetch: 'WebFetch',
  switch_mode: 'ExitPlanMode',
}

const DISPLAY_NAMES: Record<string, string> = {
  Bash: 'Run Command',
  Read: 'Read File',
  Write: 'Write File',
  Edit: 'Edit File',
  LS: 'List Directory',
  Glob: 'Search Files',
  Grep: 'Search Content',
  WebFetch: 'Fetch URL',
  ExitPlanMode: 'Switch Mode',
}

const PARENT_TASK_TOOLS = ['Task', 'task', 'Dadud', 'dadud']

function lookUp(names: Record<string, string>, name: string): string | undefined {
  return Object.hasOwn(names, name) ? names[name] : undefined
}

/** The app's name of an engine tool; an unknown tool is named by its kind, else keeps its name. */
export function normalizeToolName(toolName?: string, kind?: string): string {
  const rawName = (toolName || kind || 'tool').trim()
  return lookUp(NAME_BY_ENGINE_TOOL, rawName.toLowerCase()) ?? lookUp(NAME_BY_KIND, kind ?? '') ?? rawName
}

export function displayNameForTool(toolName: string, kind?: string): string {
  return lookUp(DISPLAY_NAMES, toolName) ?? (kind === 'think' ? 'Think' : toolName)
}

/** A task runs a sub-agent, whose own texts and tools name it as their parent. */
export function isParentTaskTool(toolName: string): boolean {
  return PARENT_TASK_TOOLS.includes(toolName)
}
