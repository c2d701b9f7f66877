/*
 * Turns a chat request into one scripted answer, keeping no state between requests: where a task
 * stands is read from the messages each time. A user's message becomes a tool call by its first
 * word, and the tool's result comes back with the next request and is either reported or leads to
 * a further step. Requests without tools are answered with a title.
 */
import type { ChatMessage, ChatRequest, ScriptedAnswer } from './model-endpoint'

const HELP = `I am a scripted model for trials. Say one of these and I will do it with the real tools:

- \`run ls -la\` runs a command
- \`read notes.md\`, \`list .\`, \`find *.md\`, \`grep word\`
- \`write hello.txt Hello!\` writes a file, \`get https://example.com\` fetches a page
- \`browse navigate example.com\` works in the built-in browser; several commands with \`;\` between them
- \`ask\` asks you a question, \`todo\` shows a task list
- \`plan\` hands you a plan to review, \`label bug\` labels the chat, \`table\` makes a table with a script
- \`slow\` answers for half a minute, \`think\` thinks first
- \`fail\` makes the model fail, \`break\` breaks its answer off, \`cut\` ends it at a limit of length`

/** Plays a helpful model for somebody who tries the program by hand. */
export function trialAnswer({ messages, tools }: ChatRequest): ScriptedAnswer {
  const last = messages.at(-1)
  // The user's latest message, even when tool calls and results have followed it. It keeps the
  // app's added context, which `planPathIn` searches.
  const said = textOf(messages.findLast((message) => message.role === 'user'))
  const asked = wordsOfUser(said)
  if (!tools?.length) return { text: titleFrom(asked) }

  // What the app wants to have read first is read, and then the task begins again.
  const guide = findGuide(last)
  if (guide) return { toolCalls: [{ name: 'read_file', arguments: { path: guide } }] }
  // With one call per turn, -1 is the newest result, -2 the call and -3 the result before. If -3
  // asked for a guide, the newest result is that guide, so the command is sent again. For `run
  // ls`: call, "read the file at X first", read X, call again, then report.
  if (last?.role === 'tool' && !findGuide(messages.at(-3))) return afterTool(textOf(last), said)
  return followCommand(said) ?? { text: `You said: ${asked.slice(0, 200)}\n\n${HELP}`, pieceDelay: 15 }
}

/** What the app tells the model stands behind them. */
const wordsOfUser = (said: string) => said.split(/<(?:lumet_dadud_context|system-reminder)>/)[0]!.trim()

/** Nothing for a message that doesn't begin with a command. */
export function followCommand(said: string): ScriptedAnswer | undefined {
  // `run ls -la` gives the word `run` and the rest `ls -la`. The rest may span lines. Text that
  // begins with another sign than a word's gives an empty word and ends in the default case.
  const [, word = '', rest = ''] = /^(\w+)\s*([\s\S]*)$/.exec(wordsOfUser(said)) ?? []
  const call = (name: string, args: Record<string, unknown>): ScriptedAnswer => ({
    text: 'Let me see. ',
    toolCalls: [{ name, arguments: args }],
    pieceDelay: 15,
  })
  switch (word.toLowerCase()) {
    case 'run':
      return call('run_shell_command', { command: rest, description: 'Run what the user asked for' })
    case 'get':
      return call('web_fetch', { url: rest })
    case 'browse':
      return call('mcp__session__browser_tool', { command: rest })
    case 'read':
      return call('read_file', { path: rest })
    case 'list':
      return call('list_directory', { path: rest || '.' })
    case 'find':
      return call('glob', { pattern: rest })
    case 'grep':
      return call('grep', { pattern: rest })
    case 'write': {
      // `write hello.txt Hello!` writes `Hello!` and a line break to hello.txt. A path can't
      // contain spaces.
      const [path = 'hello.txt', ...words] = rest.split(' ')
      return call('write_file', { path, content: `${words.join(' ')}\n` })
    }
    case 'ask':
      return call('ask_user_question', {
        questions: [
          {
            question: 'Which colour shall it be?',
            header: 'Colour',
            options: [
              { label: 'Blue', description: 'Like the sea' },
              { label: 'Green', description: 'Like the forest' },
            ],
          },
        ],
      })
    case 'todo':
      return call('todo_write', {
        todos: [
          { content: 'Look around', status: 'completed' },
          { content: 'Do the work', status: 'in_progress' },
          { content: 'Check it', status: 'pending' },
        ],
      })
    case 'plan':
      // Takes the whole message, since `rest` has lost the context that may name the plans folder.
      return call('write_file', { path: planPathIn(said), content: PLAN })
    case 'label':
      return call('mcp__session__set_session_labels', { labels: rest.split(' ') })
    case 'table':
      return call('mcp__session__transform_data', {
        language: 'node',
        script: TABLE_SCRIPT,
        inputFiles: [],
        outputFile: `squares-${Date.now()}.json`,
      })
    case 'slow':
      // 150 pieces with 200 ms between them take about 30 seconds, long enough to try stopping an
      // answer.
      return { text: Array.from({ length: 150 }, (_, n) => `word ${n + 1} `), pieceDelay: 200 }
    case 'think':
      return { reasoning: 'The user wants me to think. I do so at some length.', text: HELP, pieceDelay: 30 }
    case 'fail':
      return { status: 500, text: 'The scripted model was asked to fail' }
    case 'break':
      return { text: 'This answer will never be', breakOff: true, pieceDelay: 50 }
    case 'cut':
      return { text: 'Of this answer only the beginning', finishReason: 'length', pieceDelay: 50 }
    default:
      // Lets `trialAnswer` reply with the help text.
      return undefined
  }
}

/**
 * Looks at tool results alone, so a user who types the same sentence doesn't set off a read.
 */
const findGuide = (message: ChatMessage | undefined): string | undefined =>
  message?.role === 'tool' ? /read the file at (\S+) first/.exec(textOf(message))?.[1] : undefined

const PLAN = `# Plan

1. Look at the orders
2. Draw the revenue by month
`

/**
 * Writes to the last argument of its command line. The 40 rows run from 1 and 1 to 40 and 1600.
 */
const TABLE_SCRIPT = `const rows = Array.from({ length: 40 }, (_, n) => ({ number: n + 1, square: (n + 1) ** 2 }))
const columns = ['number', 'square'].map((key) => ({ key, label: key, type: 'number' }))
require('fs').writeFileSync(process.argv.at(-1), JSON.stringify({ title: 'Squares', columns, rows }))`

/** The app tells the model where plans are written. */
const planPathIn = (said: string) => `${/plansFolderPath: (.+)/.exec(said)?.[1] ?? '.'}/trial.md`

/**
 * Decides the next step by what the result says: a written table is shown, a written plan is
 * submitted, and anything else is quoted up to 600 characters.
 */
function afterTool(result: string, said: string): ScriptedAnswer {
  const output = /^Output written to: (.+)$/m.exec(result)?.[1]
  if (output) {
    const block = JSON.stringify({ title: 'Squares', src: output })
    // As a list, the block is sent in one piece and not split into words.
    return { text: ['Here it is:\n\n', `\`\`\`datatable\n${block}\n\`\`\``] }
  }
  // Worked out again from the same user message, so it equals the path that `plan` wrote to.
  const planPath = planPathIn(said)
  if (result.includes(planPath)) {
    return { toolCalls: [{ name: 'mcp__session__SubmitPlan', arguments: { planPath } }] }
  }
  return { text: `The tool answered:\n\n${result.slice(0, 600)}`, pieceDelay: 15 }
}

/**
 * Content in parts is joined by line breaks, a part without text counting as empty. A missing
 * message or null content gives an empty string.
 */
function textOf(message: ChatMessage | undefined): string {
  const { content } = message ?? {}
  if (typeof content === 'string') return content
  return (content ?? []).map((part) => part.text ?? '').join('\n')
}

/** Of a conversation whose messages the prompt quotes. */
function titleFrom(prompt: string): string {
  // Takes the first line that starts with `User:` or `User message…:` and keeps six words: `User:
  // Show me all orders of last month` becomes `Show me all orders of last`. Without such a line
  // the title is `Trial`.
  const said = /^User(?: messages?[^:\n]*)?:\s*(.+)$/m.exec(prompt)?.[1] ?? 'Trial'
  return said.trim().split(/\s+/).slice(0, 6).join(' ')
}
