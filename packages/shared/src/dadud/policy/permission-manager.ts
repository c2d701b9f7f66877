import { validateBashCommand } from './bash-validator'
import { EXPORT_TOOL } from './guarded-files'
import { FILE_WRITE_TOOLS } from './merged-permissions'

/** Always asked about, also after "always allow". */
const DANGEROUS_COMMANDS = new Set(
  `rm rmdir sudo su chmod chown chgrp mv cp dd mkfs fdisk parted kill killall pkill reboot shutdown halt poweroff curl wget
  ssh scp rsync`.split(/\s+/),
)

/**
 * They run whatever they are given, write wherever they are told, or manage what can be removed as well as listed, so that
 * "always" means this very command, which the engine remembers. Without digits: `sqlite3` is `sqlite`.
 */
const RUNNERS = new Set(
  `sh bash zsh dash fish env xargs nohup time timeout nice exec eval source . command builtin setsid stdbuf watch find
  parallel entr script expect tmux screen at batch crontab systemctl systemd-run launchctl strace gdb socat nc ncat
  node tsx bun bunx deno npx npm yarn pnpm python perl ruby php lua rscript r julia java go dotnet uv uvx pip pipx poetry
  doas osascript powershell pwsh make gmake cmake ninja just rake gradle gradlew mvn mvnw ant bazel
  sed awk gawk mawk nawk ed ex vi vim nvim emacs sqlite duckdb psql mysql mariadb
  tar bsdtar cpio zip unzip 7z tee install ln truncate split patch shred unlink
  ts-node bundle busybox flock chroot pkexec apt apt-get dnf yum brew snap conda mamba
  gh terraform tofu pulumi aws gcloud gsutil bq az rclone podman docker-compose helm dropdb redis-cli mongosh
  clickhouse clickhouse-client trino presto snowsql usql pgcli mycli sqlcmd sqlplus beeline hive impala-shell cqlsh
  spark-sql spark-submit spark-shell pyspark ipython octave pg_restore ansible heroku vercel fly flyctl
  pgbench vacuumdb reindexdb clusterdb createuser dropuser mysqladmin mysqlimport mongo mongoimport mongorestore
  flyway liquibase sqitch dbmate goose migrate atlas prisma knex sequelize typeorm drizzle-kit diesel sqlx
  django-admin supabase isql tsql vsql nzsql cockroach cypher-shell dolt pgloader csvsql sqlite-utils influx
  sbt lein composer task invoke inv tox nox pdm hatch rye pixi mise nx turbo wrangler firebase hasura turso`.split(
    /\s+/,
  ),
)

/** Of these programs, "always" covers one subcommand, and only where none of its options throws work or data away. */
const COVERED_SUBCOMMANDS: Record<string, RegExp> = {
  git: /^(add|commit|fetch|pull|merge|cherry-pick|revert|status|log|diff|show|blame|grep|describe|ls-files)$/,
  docker: /^(ps|logs|images|inspect|stats|top|port|pull|start|stop|restart)$/,
  kubectl: /^(get|describe|logs|top|explain)$/,
  cargo: /^(build|check|test|bench|clippy|fmt|doc)$/,
  dbt: /^(run|build|test|seed|snapshot|compile|parse|list|ls|show|debug|deps|docs)$/,
  mix: /^(compile|format|test)$/,
  rails: /^(routes|test)$/,
  alembic: /^(current|heads|history|show)$/,
}

/** What such a subcommand would do beyond that: reach another place, with the user's login, or run what stands beside it. */
const REACHES_FURTHER: Record<string, RegExp> = {
  'git fetch': /:|^[/.~]/,
  'git pull': /:|^[/.~]/,
  kubectl: /secret|^(-s|--(server|raw|kubeconfig|token)\b)/i,
  cargo: /^--config/,
  rails: /^(-\w*e|--env)/,
  dbt: /^(--(inline|full-refresh)|-(?!t$)\w*[ft])/,
}

/** By these options, dbt works on another database. */
const CHOOSES_DATABASE = /^(--(target|profile)|-t$)/

/** Who agreed to a program that lists has not agreed that it deletes: `vault read a`, `vault delete a`. */
const DESTROYS =
  /^(--|.*:)?([Rr]m|[Dd]el(ete)?|[Dd]estroy|[Dd]rop|[Ee]rase|[Pp]rune|[Pp]urge|[Rr]emove|[Rr]evert|[Tt]erminate|[Uu]ninstall|[Ww]ipe)(?![a-z_./])/

const DOWNLOADERS = new Set(['curl', 'wget'])
/** `https://a\@b/` leads to b, though others read it as a's: nothing may stand in front of the host. */
const PLAIN_ADDRESS = /^https?:\/\/([\w.-]+)(:\d+)?(\/|$)/i
const HARMLESS_DOWNLOAD_OPTION = /^(-[sSfiIv]+|--silent|--show-error|--fail|--head|--include|--verbose)$/

const ANY = [/(?:)/]

/** The part of a command that "always allow" covers; nothing where that would cover too much. */
function getCoverage([program = '', ...words]: readonly string[]): string | undefined {
  const [subcommand = ''] = words
  const base = program.toLowerCase()
  const name = base.replace(/^.*\//, '')
  // `python3.12` is python, and `mkfs.ext4` is mkfs.
  const kind = name.replace(/(?<=\w)[.\d].*/, '')
  if (!name || DANGEROUS_COMMANDS.has(kind) || RUNNERS.has(kind)) return undefined
  // `./check` is another program in another folder.
  if (name !== base && !/^[/~]/.test(base)) return undefined
  if (!Object.hasOwn(COVERED_SUBCOMMANDS, name))
    return words.some((word) => DESTROYS.test(word)) ? undefined : base
  const action = subcommand.toLowerCase()
  if (!COVERED_SUBCOMMANDS[name]!.test(action)) return undefined
  const further = [name, `${name} ${action}`].flatMap((key) => REACHES_FURTHER[key] ?? [])
  if (words.some((word) => further.some((rule) => rule.test(word)))) return undefined
  const isChoice = (_word: string, i: number) =>
    name === 'dbt' && words.slice(Math.max(i - 1, 0), i + 1).some((word) => CHOOSES_DATABASE.test(word))
  // Another program may go by the same name, in a folder of its own.
  return [base, action, ...words.filter(isChoice)].join(' ')
}

/** The hosts that a download reaches; nothing when it may do more than to fetch from them. */
function getDownloadHosts([program = '', ...words]: readonly string[]): string[] | undefined {
  if (!DOWNLOADERS.has(program)) return undefined
  const addresses = words.filter((word) => !HARMLESS_DOWNLOAD_OPTION.test(word))
  const hosts = addresses.map((address) => PLAIN_ADDRESS.exec(address)?.[1]?.toLowerCase() ?? '')
  return hosts.length > 0 && !hosts.includes('') ? hosts : undefined
}

/** What the user has allowed for the rest of a session. */
export class PermissionManager {
  private readonly alwaysAllowedCommands = new Set<string>()
  private readonly alwaysAllowedDomains = new Set<string>()
  private readonly alwaysAllowedTools = new Set<string>()

  /** What a program does depends on the project, so that a command is allowed in the folder where the user saw it. */
  constructor(private readonly getFolder: () => string) {}

  /** The user chose "always allow" for this call. */
  remember(toolName: string, input: Record<string, unknown>): void {
    if (FILE_WRITE_TOOLS.has(toolName) || toolName === EXPORT_TOOL) this.alwaysAllowedTools.add(toolName)
    if (toolName !== 'Bash' || typeof input.command !== 'string') return
    const { reason, commands } = validateBashCommand(input.command, { patterns: ANY })
    const [words] = commands
    // Nobody looks at the second command of a line.
    if (reason || !words || commands.length > 1) return
    for (const host of getDownloadHosts(words) ?? []) this.alwaysAllowedDomains.add(host)
    const coverage = getCoverage(words)
    if (coverage) this.alwaysAllowedCommands.add(this.inFolder(coverage))
  }

  isToolAllowed(toolName: string): boolean {
    return this.alwaysAllowedTools.has(toolName)
  }

  /** What the line runs beyond what the user allowed; nothing where it does more than to run commands. */
  findUnknownCommands(line: string): string[][] | undefined {
    // Only bash is read here; elsewhere the engine remembers whole commands.
    if (process.platform === 'win32') return undefined
    const { reason, commands } = validateBashCommand(line, { patterns: ANY })
    if (reason || commands.length === 0) return undefined
    return commands.filter((words) => !this.isCommandAllowed(words))
  }

  private isCommandAllowed(words: readonly string[]): boolean {
    const coverage = getCoverage(words)
    if (coverage) return this.alwaysAllowedCommands.has(this.inFolder(coverage))
    return getDownloadHosts(words)?.every((host) => this.alwaysAllowedDomains.has(host)) ?? false
  }

  private inFolder(coverage: string): string {
    return `${this.getFolder()}\0${coverage}`
  }
}
