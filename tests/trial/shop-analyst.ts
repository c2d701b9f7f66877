import { readRecordedPrompt } from '@lumet/shared/dadud/core/prompt-blocks'
import type { AnswerScript, ChatMessage, ChatRequest, ScriptedAnswer } from '../model-endpoint/model-endpoint'
import { followCommand, trialAnswer } from '../model-endpoint/trial-script'
import { diagnoseDatabase, nameDiagnosis } from './database-doctor'
import { workOnOntology } from './ontology-worker'

/** What the scripted model knows to ask the shop's database, and how it draws the answer. */
interface Analysis {
  words: RegExp
  sql: string
  title: string
  series: 'bar' | 'line' | 'pie'
}

const ANALYSES: Analysis[] = [
  {
    words: /month|trend|revenue|grow|月|趋势|收入|销售额/i,
    title: 'Revenue by month',
    series: 'line',
    sql: `SELECT to_char(o.ordered_at, 'YYYY-MM') AS month, sum(i.quantity * i.price)::float8 AS revenue
FROM orders o JOIN order_items i ON i.order_id = o.id
WHERE o.status <> 'returned' GROUP BY 1 ORDER BY 1`,
  },
  {
    words: /cit(y|ies)|customer|where|城市|顾客|客户/i,
    title: 'Customers by city',
    series: 'pie',
    sql: 'SELECT city, count(*) AS customers FROM customers GROUP BY city ORDER BY 2 DESC, 1',
  },
  {
    words: /return|退货/i,
    title: 'Returned orders by category',
    series: 'bar',
    sql: `SELECT p.category, count(DISTINCT o.id) AS returned
FROM orders o JOIN order_items i ON i.order_id = o.id JOIN products p ON p.id = i.product_id
WHERE o.status = 'returned' GROUP BY 1 ORDER BY 2 DESC`,
  },
  {
    words: /product|sell|sold|best|top|商品|产品|卖/i,
    title: 'Best-selling products',
    series: 'bar',
    sql: `SELECT p.name AS product, sum(i.quantity) AS sold
FROM order_items i JOIN products p ON p.id = i.product_id GROUP BY 1 ORDER BY 2 DESC, 1 LIMIT 8`,
  },
]

const INVITATION = `I am a scripted model: no real one is connected in this trial. My answers about the shop are real, though, since I query its database. Ask me:

- Which products sell best?
- How did revenue develop by month?
- Where do our customers live?
- What is returned most?

On the page **Semantic layer** you can have me describe these tables and build their ontology.

I also run commands: say \`run ls\`, \`write notes.md Hello\`, \`ask\`, \`todo\` or \`slow\`.`

function textOf(message: ChatMessage | undefined): string {
  const { content } = message ?? {}
  return typeof content === 'string' ? content : (content ?? []).map((part) => part.text ?? '').join('\n')
}

function findAnalysis({ messages }: ChatRequest): Analysis | undefined {
  const calls = messages.findLast((message) => message.tool_calls?.length)?.tool_calls
  return ANALYSES.find(({ sql }) =>
    calls?.some((call) => JSON.stringify(call).includes(JSON.stringify(sql).slice(1, 40))),
  )
}

/** Draws what the database really answered. */
function describe({ title, series }: Analysis, result: string): ScriptedAnswer {
  const rows = JSON.parse(result.slice(result.indexOf('['), result.lastIndexOf(']') + 1)) as Record<
    string,
    unknown
  >[]
  const [label = '', value = ''] = Object.keys(rows[0] ?? {})
  const names = rows.map((row) => String(row[label]))
  const values = rows.map((row) => Number(row[value]))
  const best = names[values.indexOf(Math.max(...values))]
  const chart =
    series === 'pie'
      ? {
          series: [
            {
              type: 'pie',
              radius: '70%',
              data: names.map((name, place) => ({ name, value: values[place] })),
            },
          ],
        }
      : {
          xAxis: { type: 'category', data: names },
          yAxis: { type: 'value' },
          series: [{ type: series, data: values }],
        }
  const table = rows.map((row) => `| ${String(row[label])} | ${Number(row[value]).toLocaleString('en')} |`)
  return {
    pieceDelay: 12,
    text: `**${title}.** ${best} leads with ${Math.max(...values).toLocaleString('en')}.

\`\`\`chart
${JSON.stringify(chart)}
\`\`\`

| ${label} | ${value} |
|---|---:|
${table.join('\n')}
`,
  }
}

/** Without the earlier talk that the app repeats before a message once it has a new engine session. */
function leaveOutEarlierTalk(request: ChatRequest): ChatRequest {
  const messages = [...request.messages]
  const place = messages.findLastIndex(({ role }) => role === 'user')
  if (messages[place])
    messages[place] = { ...messages[place], content: readRecordedPrompt(textOf(messages[place])).text }
  return { ...request, messages }
}

/** Plays an analyst of the shop's data, and else what a scripted model can do. */
export const shopAnalyst: AnswerScript = (sent) => {
  const request = leaveOutEarlierTalk(sent)
  const last = request.messages.at(-1)
  // What the app adds for the model stands behind the user's own words.
  const said = textOf(request.messages.findLast((message) => message.role === 'user')).trim()
  // Files that go along stand before them.
  const asked = said.split('\n').find((line) => !/^\[(Attached|Stored at)/.test(line) && line.trim()) ?? ''
  if (!request.tools?.length) return nameDiagnosis(request) ?? trialAnswer(request)
  const step = workOnOntology(request) ?? diagnoseDatabase(request)
  if (step) return step
  if (last?.role === 'tool') {
    const analysis = findAnalysis(request)
    return analysis && textOf(last).includes('[{') ? describe(analysis, textOf(last)) : trialAnswer(request)
  }
  const command = followCommand(said)
  if (command) return command
  const analysis = ANALYSES.find(({ words }) => words.test(asked))
  if (!analysis) return { text: INVITATION, pieceDelay: 12 }
  return {
    text: 'Let me look into the orders. ',
    pieceDelay: 25,
    toolCalls: [{ name: 'mcp__tavrel__execute_select_sql', arguments: { query: analysis.sql } }],
  }
}
