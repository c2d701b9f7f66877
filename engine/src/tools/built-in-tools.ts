/*
 * Gathers the engine's own tools in one list, where describeToolCall looks them up by name and
 * shows a name it doesn't find as a foreign tool of kind "other".
 */
import { askUserQuestionTool } from './ask-user-question'
import { editTool } from './edit'
import { exitPlanModeTool } from './exit-plan-mode'
import { globTool } from './glob'
import { grepTool } from './grep'
import { listDirectoryTool } from './list-directory'
import { readFileTool } from './read-file'
import { runShellCommandTool } from './run-shell-command'
import { todoWriteTool } from './todo-write'
import type { Tool } from './tool'
import { toolSearchTool } from './tool-search'
import { webFetchTool } from './web-fetch'
import { writeFileTool } from './write-file'

/**
 * The first match wins there, so names must differ.
 */
export const BUILT_IN_TOOLS: Tool[] = [
  readFileTool,
  listDirectoryTool,
  globTool,
  grepTool,
  writeFileTool,
  editTool,
  runShellCommandTool,
  webFetchTool,
  exitPlanModeTool,
  todoWriteTool,
  askUserQuestionTool,
  toolSearchTool,
]
