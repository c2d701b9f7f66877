/*
 * Judges the syntax tree of a PowerShell command by what it could do besides reading. A recursive
 * walk lets through only the kinds of nodes that it knows, and hands each command to a check of
 * its redirections, parts, name and arguments. A refusal throws and so ends the walk;
 * `validateCommands` catches it and makes it the reason of the result. Commands that pass are
 * gathered in the shared context, and afterwards each has to match one of the patterns.
 */
import { isAbsolute } from 'node:path'
import { findDangerousArgument } from './dangerous-arguments'
import { isNode, type PowerShellNode } from './powershell-parser'
import {
  refuse,
  validateCommands,
  type BashRules,
  type ShellValidationResult,
  type Walk,
} from './shell-validation'

/** In lower case, as they are compared. */
const DANGEROUS_CMDLETS = new Set(
  `out-file set-content add-content new-item copy-item move-item remove-item rename-item clear-content invoke-expression
  iex invoke-command icm start-process start saps invoke-item ii invoke-webrequest iwr invoke-restmethod irm
  set-itemproperty new-itemproperty remove-itemproperty stop-process kill stop-service start-service restart-service
  set-service del rd rm rmdir erase ri mi ni sp`.split(/\s+/),
)

/**
 * All three are in `DANGEROUS_CMDLETS` too, so one whose target is not granted is still refused.
 */
const WRITE_CMDLETS = ['out-file', 'set-content', 'add-content']
const WRITE_TARGETS = ['filepath', 'path']
/**
 * A parameter in neither list, such as `-Force` or the shortened `-Enc`, costs the command its
 * exception.
 */
const OTHER_WRITE_PARAMETERS = ['encoding', 'value', 'append', 'nonewline']

/** Hold nothing but values and what stands in their parts. Any other kind could do more than it seems to. */
const HARMLESS_KINDS = new Set(
  `NamedBlock StatementBlock IfStatement PipelineChain CommandExpression ParenExpression ArrayExpression ArrayLiteral
  Hashtable BinaryExpression IndexExpression MemberExpression TypeExpression CommandParameter StringConstantExpression
  ConstantExpression VariableExpression ExpandableStringExpression`
    .split(/\s+/)
    .map((kind) => `${kind}Ast`),
)

/** Run before a script's own statements, or load code. */
const SCRIPT_PREAMBLE = ['ParamBlock', 'DynamicParamBlock', 'UsingStatements', 'Attributes', 'CleanBlock']

/** Judges a parsed command as `validateBashCommand` judges a line of bash. */
export function validatePowerShellTree(tree: PowerShellNode, rules: BashRules): ShellValidationResult {
  // PowerShell doesn't tell capitals from small letters.
  const patterns = rules.patterns.map((pattern) => new RegExp(pattern.source, 'i'))
  // Only the source of a pattern is kept: `i` replaces whatever flags it had.
  return validateCommands({ ...rules, patterns }, (context) => walk(tree, context))
}

/**
 * Gives an empty list for a missing or plain value, so callers need no check, and flattens lists
 * within lists in their order.
 */
const nodesIn = (value: unknown): PowerShellNode[] =>
  isNode(value) ? [value] : Array.isArray(value) ? value.flatMap(nodesIn) : []

function walk(node: PowerShellNode, context: Walk): void {
  const { Type: type, Text: text } = node
  // Has to come before the test of kinds, which does not know this one. `checkCommand` walks the
  // parts itself.
  if (type === 'CommandAst') return checkCommand(node, context)
  if (type === 'PipelineAst' && node.Background === true) {
    const explanation = 'Background execution (&) could hide malicious activity'
    refuse({ type: 'background_execution', explanation })
  }
  if (type === 'AssignmentStatementAst') {
    refuse({ type: 'env_assignment', explanation: 'Variable assignment could modify state' })
  }
  if (type === 'SubExpressionAst') {
    const explanation = `$(...) subexpression executes embedded commands (found: ${text})`
    refuse({ type: 'command_expansion', explanation })
  }
  if (type === 'ScriptBlockExpressionAst') {
    const explanation = `Script block { } can execute arbitrary code (found: ${text})`
    refuse({ type: 'script_block', explanation })
  }
  // A method may write files without a name that says so.
  if (type === 'InvokeMemberExpressionAst') {
    const explanation = `Method invocation could execute code (found: ${text})`
    refuse({ type: 'script_block', explanation })
  }
  // `param($a) ls` fills `ParamBlock`, so its block is no plain script and is refused below as
  // unsupported.
  const isScript =
    type === 'ScriptBlockAst' && !SCRIPT_PREAMBLE.some((name) => nodesIn(node[name]).length > 0)
  if (!isScript && type !== 'PipelineAst' && !HARMLESS_KINDS.has(type)) {
    refuse({ type: 'parse_error', error: `Unsupported PowerShell construct: "${type}"` })
  }
  // Looks through the values of all properties, so a child is met wherever it hangs. A node must
  // hold no link to its parent, or this would never end.
  for (const inner of nodesIn(Object.values(node))) walk(inner, context)
}

/**
 * A constant comes without its quotes, so `'text'` is compared as `text`. Other kinds keep the
 * text of the source.
 */
const textOf = ({ Type: type, Value: value, VariablePath: variable, Text: text }: PowerShellNode): string => {
  if (type === 'StringConstantExpressionAst') return String(value)
  return type === 'VariableExpressionAst' ? `$${String(variable)}` : text
}

function checkCommand(node: PowerShellNode, context: Walk): void {
  if (node.InvocationOperator === 'Dot') {
    const explanation = 'Dot-sourcing (.) executes scripts in current scope'
    refuse({ type: 'script_block', explanation })
  }
  if (node.InvocationOperator === 'Ampersand') {
    refuse({ type: 'script_block', explanation: 'Call operator (&) executes commands/scripts' })
  }
  // A redirection behind a mere expression, as in `'a' > b`, does not come here: `walk` refuses
  // its kind.
  for (const redirection of nodesIn(node.Redirections)) checkRedirection(redirection, context)
  const elements = nodesIn(node.CommandElements)
  // Comes before a granted write can return, so the `$(...)` in `Set-Content -Path /a -Value
  // $(ls)` is refused all the same.
  for (const element of elements) walk(element, context)
  const words = elements.map(textOf).filter(Boolean)
  const name = words[0]?.toLowerCase() ?? ''
  const target = WRITE_CMDLETS.includes(name) ? extractPowerShellWriteTarget(elements.slice(1)) : undefined
  // A granted write is not added to `commands` and so needs no pattern. Without `mayWrite`, none
  // is granted.
  if (target !== undefined && isAbsolute(target) && context.mayWrite?.(target)) return
  const explanation = DANGEROUS_CMDLETS.has(name)
    ? `Cmdlet "${words[0]}" can modify system state`
    : words.includes('--%')
      ? 'What follows --% is not parsed'
      : findDangerousArgument([name.replace(/\.exe$/, ''), ...words.slice(1)], [])
  if (explanation) refuse({ type: 'unsafe_command', command: words.join(' '), explanation })
  context.commands.push(words)
}

function checkRedirection({ Type: type, Location: location }: PowerShellNode, { mayWrite }: Walk): void {
  if (type !== 'FileRedirectionAst') return
  const target = isNode(location) ? textOf(location) : 'unknown'
  if (target.toLowerCase() === '$null') return
  // A relative path depends on the current folder, and `$HOME/a` is known only when it runs, so
  // neither is put to `mayWrite`.
  const isPlain = isNode(location) && location.Type === 'StringConstantExpressionAst' && isAbsolute(target)
  if (isPlain && mayWrite?.(target)) return
  refuse({
    type: 'redirect',
    op: '>',
    target,
    explanation: `File redirection to "${target}" writes to filesystem`,
  })
}

/** Only where it is named as such, beside parameters that name no other file. */
function extractPowerShellWriteTarget(elements: readonly PowerShellNode[]): string | undefined {
  let target: string | undefined
  for (const [index, element] of elements.entries()) {
    if (element.Type !== 'CommandParameterAst') continue
    const name = String(element.ParameterName).toLowerCase()
    if (OTHER_WRITE_PARAMETERS.includes(name)) continue
    // `-Path:/a` carries its value as `Argument`; for `-Path /a` it is the next element. In
    // `Set-Content -Path /a -Value b`, the first parameter sets the target to `/a` and the second
    // is passed over.
    const value = isNode(element.Argument) ? element.Argument : elements[index + 1]
    if (!WRITE_TARGETS.includes(name) || value?.Type !== 'StringConstantExpressionAst') return undefined
    target = textOf(value)
  }
  // Still undefined for `Set-Content /a b`, where no parameter names the file.
  return target
}
