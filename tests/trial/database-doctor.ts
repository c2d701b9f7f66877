/*
 * Scripts a model's side of a database diagnosis. A user message that asks for a scenario by its
 * title selects three steps: read the scenario's file and load its tools, call them, and report
 * what they found. `playSteps` works out the current step from the messages alone, so nothing is
 * remembered between requests. Each step therefore derives the tool list again from what was said,
 * and the list must come out in the same order each time.
 */
import type { ChatRequest, ScriptedAnswer } from '../model-endpoint/model-endpoint'
import { call, load, playSteps, textOf, type Step, type ToolCall } from './agent-steps'

interface Scenario {
  title: string
  file: string
  tools: (said: string) => [tool: string, args?: Record<string, unknown>][]
}

/**
 * Blank lines within the SQL are kept: it ends only at a blank line before `<`, or at the end of
 * the text.
 */
const sqlOf = (said: string) => /请分析以下 SQL：\n\n([\s\S]+?)(?:\n\n<|$)/.exec(said)?.[1] ?? 'SELECT 1'

/**
 * Without a period in the text both times are empty strings. The end takes only digits, `T`,
 * colons and hyphens, so punctuation after it is left out.
 */
function timeOf(said: string) {
  const [, start = '', end = ''] = /时段: (\S+) 至 ([\dT:-]+)/.exec(said) ?? []
  return { start_time: start, end_time: end }
}

const SCENARIOS: Scenario[] = [
  {
    title: 'SQL 诊断优化',
    file: 'sql-diagnosis',
    tools: (said) => [['explain_query', { query: sqlOf(said) }], ['get_index_usage']],
  },
  {
    title: '资源使用诊断',
    file: 'resource-usage',
    tools: (said) => [
      ['get_instance_metrics', { key: 'tavrel_conn_count,tavrel_tps,node_disk_used_mb', ...timeOf(said) }],
      ['get_running_queries'],
    ],
  },
  {
    title: '慢查询分析',
    file: 'slow-queries',
    tools: (said) => [['get_slow_sql_patterns', timeOf(said)], ['get_running_queries']],
  },
  {
    title: '锁等待分析',
    file: 'lock-waiting',
    tools: () => [['get_lock_waits_master'], ['get_lock_waits_segments']],
  },
  { title: '数据倾斜诊断', file: 'data-skew', tools: () => [['check_data_skew']] },
  {
    title: '表膨胀检查',
    file: 'table-bloat',
    tools: () => [['check_table_bloat'], ['get_long_transactions']],
  },
  {
    title: '长事务诊断',
    file: 'long-transaction',
    tools: () => [['get_long_transactions', { minutes: 5 }], ['get_lock_waits_master']],
  },
  { title: '索引使用诊断', file: 'index-usage', tools: () => [['get_index_usage']] },
]

const MOST_ROWS = 8
const MOST_COLUMNS = 5

/** What a tool found, as a table where it is a list. */
function show(result: string): string {
  // The match is greedy, up to the last `}]`, so nested lists stay whole and any remark after the
  // list is dropped.
  const list = /^\s*\[\s*\{[\s\S]*\}\s*\]/.exec(result)?.[0]
  if (!list) return result.trim() === '[]' ? 'Nothing found.' : `\`\`\`\n${result.slice(0, 800)}\n\`\`\``
  const rows = JSON.parse(list) as Record<string, unknown>[]
  // The first row decides the columns: keys that only later rows have aren't shown, and a key that
  // a later row lacks appears as `null`.
  const columns = Object.keys(rows[0]!).slice(0, MOST_COLUMNS)
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`
  const cellOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value ?? null))
  return [
    line(columns),
    line(columns.map(() => '---')),
    ...rows.slice(0, MOST_ROWS).map((row) => line(columns.map((name) => cellOf(row[name])))),
  ].join('\n')
}

function stepsOf({ title, file, tools }: Scenario): Step[] {
  const callsOf = (said: string): ToolCall[] => {
    const database = /数据库: ([\w-]+)。/.exec(said)?.[1]
    // `database` is spread last, so the one named in the text wins over an argument of the same
    // name. If none is named, the key is left out.
    return tools(said).map(([tool, args]) => [
      `mcp__tavrel__${tool}`,
      { ...args, ...(database && { database }) },
    ])
  }
  return [
    (said) => {
      const folder = /<skill name="tavrel-diagnostics" folder="([^"]+)">/.exec(said)?.[1] ?? '.'
      return call(
        'I read how this is diagnosed. ',
        ['read_file', { path: `${folder}/scenarios/${file}.md` }],
        load(...tools(said).map(([tool]) => tool)),
      )
    },
    (said) => call('Now I look into the database. ', ...callsOf(said)),
    (said, results) => {
      // `results` also holds those of the first step, so the places are counted from the end. With
      // two tools there are four results, and the tools' own are at -2 and -1.
      const found = tools(said).map(([tool], i, all) => `### ${tool}\n\n${show(results.at(i - all.length)!)}`)
      return { text: `## ${title}\n\n${found.join('\n\n')}`, pieceDelay: 10 }
    },
  ]
}

const TASKS = SCENARIOS.map(
  (scenario) => [new RegExp(`请执行诊断场景「${scenario.title}」`), stepsOf(scenario)] as [RegExp, Step[]],
)

/** Plays the agent that diagnoses a database, with the real tools. Nothing for any other wish. */
export const diagnoseDatabase = (request: ChatRequest): ScriptedAnswer | undefined =>
  playSteps(request, TASKS)

/** The title of a chat that began with a scenario. */
export function nameDiagnosis({ messages }: ChatRequest): ScriptedAnswer | undefined {
  // The first match in the whole chat counts, so a scenario asked for later doesn't change the
  // title.
  const title = /请执行诊断场景「(.+?)」/.exec(messages.map(textOf).join('\n'))?.[1]
  return title ? { text: title } : undefined
}
