/*
 * Holds the diagnosis scenarios and the wording of the prompts made from them. A template turns
 * the user's values into its own sentence with `describe`, and `composePrompt` sets the skill hint
 * and the title before it. Database names are meant to pass through `nameDatabases` first, since
 * `describe` puts `db` into the text as it is.
 */
import {
  Activity,
  Clock,
  Database,
  Layers,
  ListOrdered,
  Lock,
  Search,
  Timer,
  type LucideIcon,
} from 'lucide-react'
import type { DateRangeValue } from '@/components/date-picker/date-texts'

/**
 * Stands after the @ in the prompt, so it has to match the name under which the agent knows the
 * skill.
 */
export const DIAGNOSTICS_SKILL = 'tavrel-diagnostics'

export interface ScenarioValues {
  db: string
  sql: string
  time_range: DateRangeValue
}

export type ScenarioField = keyof ScenarioValues

interface Template {
  id: string
  title: string
  description: string
  icon: LucideIcon
}

export interface FormTemplate extends Template {
  /** What is asked for; nothing of it may be left out. */
  fields: ScenarioField[]
  describe: (values: ScenarioValues) => string
}

/** The user chooses the databases. */
export interface DatabaseTemplate extends Template {
  /**
   * Declared as undefined so that a check of `fields` tells the two kinds of template apart for
   * the compiler.
   */
  fields?: undefined
  describe: (values: Pick<ScenarioValues, 'db'>) => string
}

export type ScenarioTemplate = FormTemplate | DatabaseTemplate

const inDatabase = ({ db }: Pick<ScenarioValues, 'db'>) => `数据库: ${db}。`
/**
 * Unlike `inDatabase` this ends without a full stop, so that a template can go on with a comma.
 * One that stops here adds its own.
 */
const inTime = ({ time_range: { start, end } }: ScenarioValues) => `时段: ${start} 至 ${end}`

/**
 * `ScenarioForm` compares the id `sql-diagnosis` to label its button, so that id can't be changed
 * here alone.
 */
export const SCENARIO_TEMPLATES: ScenarioTemplate[] = [
  {
    id: 'sql-diagnosis',
    title: 'SQL 诊断优化',
    description: '分析 SQL 执行计划，给出优化建议',
    icon: Search,
    fields: ['db', 'sql'],
    // The statement comes last, after an empty line and unquoted, so its own line breaks stay as
    // typed.
    describe: (values: ScenarioValues) => `${inDatabase(values)}请分析以下 SQL：\n\n${values.sql}`,
  },
  {
    id: 'resource-usage',
    title: '资源使用诊断',
    description: '分析某时段 CPU/内存/IO 等资源使用偏高的原因',
    icon: Activity,
    fields: ['time_range'],
    describe: (values: ScenarioValues) => `${inTime(values)}，该时段资源使用偏高，请找出原因。`,
  },
  {
    id: 'slow-queries',
    title: '慢查询分析',
    description: '分析指定时段的慢 SQL pattern 及资源消耗',
    icon: Clock,
    fields: ['time_range', 'db'],
    // The form asks in the order of `fields`, here the time first, while the sentence begins with
    // the database: `数据库: shop。时段: … 至 …。`
    describe: (values: ScenarioValues) => `${inDatabase(values)}${inTime(values)}。`,
  },
  {
    id: 'lock-waiting',
    title: '锁等待分析',
    description: '分析锁等待和阻塞链',
    icon: Lock,
    describe: inDatabase,
  },
  {
    id: 'data-skew',
    title: '数据倾斜诊断',
    description: '检查表数据分布均匀性',
    icon: Layers,
    describe: inDatabase,
  },
  {
    id: 'table-bloat',
    title: '表膨胀检查',
    description: '识别需要 VACUUM 的表',
    icon: Database,
    describe: inDatabase,
  },
  {
    id: 'long-transaction',
    title: '长事务诊断',
    description: '检测运行时间超过 5 分钟的长事务',
    icon: Timer,
    describe: inDatabase,
  },
  {
    id: 'index-usage',
    title: '索引使用诊断',
    description: '找出未使用的索引和低效索引',
    icon: ListOrdered,
    describe: inDatabase,
  },
]

/** A name that could be read as something else is quoted. */
const nameDatabase = (name: string) => (/^[\p{L}\p{N}_.$-]+$/u.test(name) ? name : JSON.stringify(name))

/** As `db` names them. */
export const nameDatabases = (chosen: string[], all: string[] = []): string =>
  chosen.length === all.length ? '所有可访问的数据库' : chosen.map(nameDatabase).join(', ')

/** The scenario's own part is what its template describes. The mention gives the agent the skill at once. */
export function composePrompt(title: string, part: string): string {
  // The hint opens the message, so the agent is told to read the skill before it meets the task
  // itself.
  const hint = `第一步：按技能 @${DIAGNOSTICS_SKILL} 的说明，阅读该场景对应的子文件，然后严格按照其中的流程执行。`
  return `${hint}请执行诊断场景「${title}」。${part}`
}
