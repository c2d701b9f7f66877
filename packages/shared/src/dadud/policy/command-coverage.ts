/**
 * Of these, "always" covers every call, since with any options they only read, print, check or make what is empty. None
 * of them can write into a file, run a program, load code or tell something to another host, as `sort -o`, `zcat --gz`,
 * `pytest --basetemp` and `ping` can; `date -s` is refused before. Of all others, the engine remembers the very line.
 */
const COVERED_PROGRAMS = new Set(
  `ls pwd stat du df realpath readlink basename dirname whereis locate which
  cat head tail tac wc nl rev cut tr paste join column fold fmt pr expand unexpand comm cmp diff strings od hexdump
  grep egrep fgrep cksum sum b2sum md5sum sha1sum sha224sum sha256sum sha384sum sha512sum shasum
  echo true false seq sleep date expr factor numfmt cal locale
  uname uptime free nproc lscpu lsblk vmstat iostat pgrep pidof pstree who whoami w last users groups id
  csvcut csvformat csvgrep csvjoin csvjson csvlook csvsort csvstack csvstat
  pdfinfo tokei shellcheck hadolint yamllint mkdir touch`.split(/\s+/),
)

/** They test, check or format what the project holds. "Always" covers them with other files, but with the same options. */
const PROJECT_CHECKS = new Set(
  `pytest,vitest,jest,mocha,rspec,phpunit,playwright test,eslint,prettier,stylelint,tsc,black,isort,yapf,flake8,pylint,
  mypy,pyright,ruff check,ruff format,sqlfluff lint,sqlfluff fix,sqlfluff format,sqlfmt,phpstan,gofmt,
  golangci-lint run,pre-commit run`.split(/,\s*/),
)

/** They start the project's own copy of such a check. */
const LAUNCHER = /^(npx|bunx|yarn|pnpm( exec)?|(uv|poetry|pipenv) run|bundle exec|python3? -m)$/

/** These say where a check writes, as `eslint -o` does, or what it throws away first, as `pytest --basetemp` does. */
const NAMES_OUTPUT = /^-o|^--(basetemp|out(put)?(-?(file|dir))?)(=|$)/i

/** How much such a check tells, or whether it goes on after a failure, is no other check. */
const HOW_IT_TELLS = /^(-[qvsx]+|--tb=\w+)$/

/** Of these programs, "always" covers one subcommand, and only where none of its options throws work or data away. */
const COVERED_SUBCOMMANDS: Record<string, RegExp> = {
  git: /^(add|commit|fetch|pull|merge|cherry-pick|revert|status|log|diff|show|blame|grep|describe|ls-files)$/,
  docker: /^(ps|logs|images|inspect|stats|top|port|pull)$/,
  kubectl: /^(get|describe|logs|top|explain)$/,
  cargo: /^(build|check|test|bench|clippy|fmt|doc)$/,
  dbt: /^(run|build|test|seed|snapshot|compile|parse|list|ls|show|debug|deps|docs)$/,
  mix: /^(compile|format|test)$/,
  rails: /^(routes|test)$/,
  alembic: /^(current|heads|history|show)$/,
}

/**
 * What such a subcommand would do beyond that: reach another place, with the user's login, run what stands beside it, drop
 * the conflicts that somebody has resolved, change a commit that is there, or leave tables without most of their rows.
 */
const REACHES_FURTHER: Record<string, RegExp> = {
  git: /^--(abort|skip|amend)$/,
  'git fetch': /:|^[/.~]/,
  'git pull': /:|^[/.~]/,
  kubectl: /secret|^(-s|--(server|raw|kubeconfig|token)\b)/i,
  cargo: /^--(config|fix)/,
  rails: /^(-\w*e|--env)/,
  dbt: /^(--(inline|full-refresh|empty|sample)|-(?!t$)\w*[ft])/,
}

/** By these options, dbt works on another database. */
const CHOOSES_DATABASE = /^(--(target|profile|project-dir)|-t$)/

const DOWNLOADERS = new Set(['curl', 'wget'])
/** `https://a\@b/` leads to b, though others read it as a's: nothing may stand in front of the host. */
const PLAIN_ADDRESS = /^https?:\/\/([\w.-]+)(:\d+)?(\/|$)/i
const HARMLESS_CURL_OPTION = /^(-[sSfiIv]+|--silent|--show-error|--fail|--head|--include|--verbose)$/

/** The part of a command that "always allow" covers; nothing where only the engine remembers it, as a whole line. */
export function getCoverage(command: readonly string[]): string | undefined {
  const [program = '', ...words] = command
  const [subcommand = ''] = words
  const base = program.toLowerCase()
  if (COVERED_PROGRAMS.has(base)) return base
  const start = [2, 1].find((count) => LAUNCHER.test(command.slice(0, count).join(' '))) ?? 0
  const [tool = '', ...others] = command.slice(start)
  const check = [tool.toLowerCase(), `${tool.toLowerCase()} ${others[0]}`].find((name) =>
    PROJECT_CHECKS.has(name),
  )
  if (check) {
    const options = others.filter((word) => word.startsWith('-') && !HOW_IT_TELLS.test(word))
    if (options.some((option) => NAMES_OUTPUT.test(option))) return undefined
    return [...command.slice(0, start), check, ...options].join(' ')
  }
  const name = base.replace(/^.*\//, '')
  // `./git` is another program in another folder.
  if (!Object.hasOwn(COVERED_SUBCOMMANDS, name) || (name !== base && !/^[/~]/.test(base))) return undefined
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
export function getDownloadHosts([program = '', ...words]: readonly string[]): string[] | undefined {
  if (!DOWNLOADERS.has(program)) return undefined
  // To wget, `-i` is a list of other addresses.
  const addresses = words.filter((word) => program !== 'curl' || !HARMLESS_CURL_OPTION.test(word))
  const hosts = addresses.map((address) => PLAIN_ADDRESS.exec(address)?.[1]?.toLowerCase() ?? '')
  return hosts.length > 0 && !hosts.includes('') ? hosts : undefined
}
