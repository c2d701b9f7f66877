import { asRecord } from '../settings/settings-file'
import { BUILT_IN_TOOLS } from './built-in-tools'
import { readTodos } from './todo-write'
import type { ToolArguments, ToolKind } from './tool'

/** Clients show the steps of a task list in two forms; the model gives one. */
function withActiveForms(args: ToolArguments): ToolArguments {
  const given: unknown[] = Array.isArray(args.todos) ? args.todos : []
  const todos = readTodos(args) ?? given.map(asRecord)
  return { todos: todos.map((todo) => ({ ...todo, activeForm: todo.content })) }
}

/** How a call is shown, while it runs and when it is read back from the transcript. */
export function describeToolCall(
  name: string,
  args: ToolArguments,
): { title: string; kind: ToolKind; input: ToolArguments } {
  const tool = BUILT_IN_TOOLS.find((candidate) => candidate.name === name)
  if (!tool) return { title: name, kind: 'other', input: args }
  return {
    title: tool.title(args),
    kind: tool.kind,
    input: name === 'todo_write' ? withActiveForms(args) : args,
  }
}
