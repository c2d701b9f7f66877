/*
 * Feeds hand-built syntax trees to the PowerShell validator and compares the type of its reason
 * with the expected one, so that no PowerShell is needed to run the tests. Small builders make the
 * nodes, from single words up to a whole script, and `judge` reduces the verdict to one word. The
 * last test covers how the parser's JSON output is read.
 */
import { isAbsolute } from 'node:path'
import { expect, test } from 'vitest'
import { readParseResult, type PowerShellNode } from './powershell-parser'
import { validatePowerShellTree } from './powershell-validator'

// As PowerShell's parser gives them.
const node = (kind: string, text: string, properties = {}): PowerShellNode => ({
  Type: `${kind}Ast`,
  Text: text,
  ...properties,
})
/**
 * `Text` keeps the quotes as they stand in the source, while `Value` is what the command would
 * receive.
 */
const word = (text: string) => node('StringConstantExpression', text, { Value: text.replace(/^'|'$/g, '') })
/**
 * No argument is attached, so in '-Path docs' the value follows as the next element.
 */
const parameter = (name: string) =>
  node('CommandParameter', `-${name}`, { ParameterName: name, Argument: null })
/**
 * A string with a leading dash becomes a parameter, any other a constant; a finished node is taken
 * as it is. The properties come last, so a redirection given there replaces the empty list.
 */
const command = (elements: (string | PowerShellNode)[], properties = {}) =>
  node('Command', '', {
    CommandElements: elements.map((element) =>
      typeof element !== 'string'
        ? element
        : element.startsWith('-')
          ? parameter(element.slice(1))
          : word(element),
    ),
    Redirections: [],
    InvocationOperator: 'Unknown',
    ...properties,
  })
const pipeline = (...elements: PowerShellNode[]) =>
  node('Pipeline', '', { PipelineElements: elements, Background: false })
const script = (statement: PowerShellNode, properties = {}) =>
  node('ScriptBlock', '', { EndBlock: node('NamedBlock', '', { Statements: [statement] }), ...properties })
const into = (target: PowerShellNode) => ({
  Redirections: [node('FileRedirection', '', { Location: target })],
})

/**
 * The pattern is in lower case and has no flag for ignoring case, yet the trees say Get-ChildItem:
 * a listing passes only if the validator lowers the name first.
 */
function judge(tree: PowerShellNode): string {
  const { reason } = validatePowerShellTree(tree, {
    patterns: [/^(get-childitem|git log)( .*)?$/],
    // Stands in for the session's folders: /plans/b.txt may be written, the relative b.txt may
    // not.
    mayWrite: (path) => path.startsWith('/plans/') && isAbsolute(path),
  })
  return reason?.type ?? 'allowed'
}

const list = command(['Get-ChildItem', '-Path', 'docs'])
const remove = command(['Remove-Item', 'x'])
const subexpression = node('SubExpression', '$(whoami)')

// Most cases take a harmless listing and change one thing. A removal has to be found wherever it
// hides, be it in an argument or behind a condition. An allowed beginning isn't enough either:
// 'git log' fits the pattern but fails with --output=a, and Out-File fails when a second path
// stands beside the plan. Syntax that the validator doesn't take, such as a param block or a
// conversion, counts as a parse error instead of being let through.
test.each<[string, PowerShellNode, string]>([
  ['a listing', script(pipeline(list)), 'allowed'],
  [
    'one without output',
    script(
      pipeline(
        command(['Get-ChildItem'], into(node('VariableExpression', '$null', { VariablePath: 'null' }))),
      ),
    ),
    'allowed',
  ],
  ['one into a file', script(pipeline(command(['Get-ChildItem'], into(word('b.txt'))))), 'redirect'],
  ['one into a plan', script(pipeline(command(['Get-ChildItem'], into(word('/plans/b.txt'))))), 'allowed'],
  ['a plan', script(pipeline(list, command(['Out-File', '-FilePath', '/plans/a.md']))), 'allowed'],
  [
    'a file beside the plan',
    script(pipeline(list, command(['Out-File', '-LiteralPath', 'a', '-FilePath', '/plans/a.md']))),
    'unsafe_command',
  ],
  ['a removal', script(pipeline(remove)), 'unsafe_command'],
  [
    'one inside an argument',
    script(pipeline(command(['Get-ChildItem', node('ParenExpression', '', { Pipeline: pipeline(remove) })]))),
    'unsafe_command',
  ],
  [
    'one inside a condition',
    script(
      node('IfStatement', '', {
        Clauses: [[pipeline(list), node('StatementBlock', '', { Statements: [pipeline(remove)] })]],
      }),
    ),
    'unsafe_command',
  ],
  [
    'one before the script',
    script(pipeline(list), { ParamBlock: node('ParamBlock', 'param()') }),
    'parse_error',
  ],
  [
    'a program with a writing option',
    script(pipeline(command(['git', 'log', word('--output=a')]))),
    'unsafe_command',
  ],
  [
    'a called program',
    script(pipeline(command(['notepad'], { InvocationOperator: 'Ampersand' }))),
    'script_block',
  ],
  [
    'a method',
    script(
      pipeline(
        node('CommandExpression', '', { Expression: node('InvokeMemberExpression', '[IO.File]::Delete(1)') }),
      ),
    ),
    'script_block',
  ],
  [
    'a subexpression in a text',
    script(
      pipeline(
        command([
          'Get-ChildItem',
          node('ExpandableStringExpression', '', { NestedExpressions: [subexpression] }),
        ]),
      ),
    ),
    'command_expansion',
  ],
  [
    'a conversion',
    script(pipeline(command(['Get-ChildItem', node('ConvertExpression', '[IO.StreamWriter]"a"')]))),
    'parse_error',
  ],
  ['an assignment', script(node('AssignmentStatement', '$x = 1')), 'env_assignment'],
])('%s: %s', (_name, tree, outcome) => {
  expect(judge(tree)).toBe(outcome)
})

test('what PowerShell can not parse is explained in its words', () => {
  // Gives back a function, because `toThrow` has to make the call itself to catch the error; the
  // first expectation calls it directly.
  const parse = (result: unknown) => () => readParseResult(JSON.stringify(result))
  const ast = script(pipeline(list))
  expect(parse({ success: true, ast, parseErrors: [] })()).toEqual(ast)
  // The errors win although `success` is true and a tree is there, and all their messages are
  // shown.
  expect(parse({ success: true, ast, parseErrors: [{ Message: 'a' }, { Message: 'b' }] })).toThrow('a; b')
  expect(parse({ success: false, error: 'no' })).toThrow('no')
  // Empty output is not JSON, so this fails while decoding, before any field is looked at.
  expect(() => readParseResult('')).toThrow('Failed to parse PowerShell output')
})
