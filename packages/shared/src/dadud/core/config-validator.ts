/*
 * Checks the form of JSON, TOML and YAML text and reports findings with their places. The
 * extension picks the check in validateContent, and formatErrors turns its result into text. JSON
 * is really parsed, whereas TOML and YAML are only scanned line by line for common slips, so a
 * result without findings does not prove that they parse. No state is kept between calls.
 */
import { USER_FOLDER_NAME } from '../../config/user-folder'
import { normalizePath } from '../../utils/paths'

/**
 * The lists are left out when there is nothing to list. A result can be invalid with warnings
 * alone, as TOML shows, so valid has to be checked by itself.
 */
export interface ContentValidationResult {
  valid: boolean
  errors?: string[]
  warnings?: string[]
}

type ConfigType = 'json' | 'toml' | 'yaml'

const TYPES: readonly [RegExp, ConfigType][] = [
  [/\.jsonc?$/i, 'json'],
  [/\.toml$/i, 'toml'],
  [/\.ya?ml$/i, 'yaml'],
]

/**
 * Each [^/]+ stands for exactly one path segment: workspaces/a/theme.json below the user folder
 * matches, workspaces/a/b/theme.json does not. The dot in the folder name is escaped, or it would
 * match any character.
 */
const APP_FILES = new RegExp(
  `${USER_FOLDER_NAME.replace('.', '\\.')}/(config|preferences|permissions/[^/]+|tool-icons/tool-icons|` +
    `workspaces/[^/]+/(sources/[^/]+/config|permissions|theme|statuses/config|labels/config))\\.json$`,
  'i',
)

const withWarnings = (valid: boolean, warnings: string[]): ContentValidationResult => ({
  valid,
  ...(warnings.length > 0 && { warnings }),
})

const isBlankOrComment = (line: string) => /^\s*(#|$)/.test(line)

/** Looks at the form of a configuration file before it is written. */
export class ConfigValidator {
  getConfigType(path: string): ConfigType | undefined {
    return TYPES.find(([pattern]) => pattern.test(path))?.[1]
  }

  isLumetDadudConfig(path: string): boolean {
    // The pattern knows forward slashes only, so the path is normalized first.
    return APP_FILES.test(normalizePath(path))
  }

  validateContent(path: string, content: string): ContentValidationResult {
    switch (this.getConfigType(path)) {
      case 'json':
        return this.validateJson(content)
      case 'toml':
        return this.validateToml(content)
      case 'yaml':
        return this.validateYaml(content)
      default:
        // Other file types are not looked at and pass.
        return { valid: true }
    }
  }

  validateJson(content: string): ContentValidationResult {
    try {
      JSON.parse(content)
      return { valid: true }
    } catch (error) {
      const message = (error as Error).message || 'Unknown JSON parse error'
      // The offset exists only in the text of the parser's message, whose wording depends on the
      // JavaScript engine. Without it the bare message is reported.
      const position = /position (\d+)/i.exec(message)?.[1]
      if (position === undefined) return { valid: false, errors: [message] }
      const { line, column } = this.getLineColumn(content, Number(position))
      return { valid: false, errors: [`${message} (line ${line}, column ${column})`] }
    }
  }

  validateToml(content: string): ContentValidationResult {
    const warnings = content.split('\n').flatMap((text, index) => {
      const line = text.trim()
      if (isBlankOrComment(line)) return []
      if (line.startsWith('[')) {
        const isHeader = /^\[+[^\]]+\]+$/.test(line)
        return isHeader ? [] : [`Line ${index + 1}: Possibly malformed section header: ${line}`]
      }
      // A line that begins with ']' closes an array opened further up and needs no '='.
      const isFine = line.startsWith(']') || line.includes('=')
      return isFine ? [] : [`Line ${index + 1}: Missing '=' in key-value pair: ${line}`]
    })
    // Unlike in YAML, one finding is enough to make the result invalid, though it is listed as a
    // warning.
    return withWarnings(warnings.length === 0, warnings)
  }

  /** Only advice. */
  validateYaml(content: string): ContentValidationResult {
    const lines = content.split('\n')
    const warnings = lines.flatMap((text, index) => {
      if (isBlankOrComment(text)) return []
      const found: string[] = []
      if (text.startsWith('\t')) found.push(`Line ${index + 1}: Uses tab indentation (YAML prefers spaces)`)
      const key = text.trim()
      const next = lines[index + 1]
      // Reported only if the very next line has text and is not indented. For 'a:', 'b:', '  c: 1'
      // that concerns 'a:' alone; a blank line or the end of the file after a key raises nothing.
      if (key.endsWith(':') && !key.includes(': ') && next?.trim() && !/^[ \t]/.test(next)) {
        found.push(`Line ${index + 1}: Mapping key '${key}' has no nested content`)
      }
      return found
    })
    return withWarnings(true, warnings)
  }

  formatErrors({ valid, errors = [], warnings = [] }: ContentValidationResult, path?: string): string {
    // An invalid result without any lists still goes on, and then yields at most the path line.
    if (valid && warnings.length === 0) return ''
    const list = (title: string, items: string[]) =>
      items.length > 0 ? [title, ...items.map((item) => `  - ${item}`)] : []
    return [
      ...(path ? [`Validation issues in ${path}:`] : []),
      ...list('Errors:', errors),
      ...list('Warnings:', warnings),
    ].join('\n')
  }

  /** Both counted from 1. */
  getLineColumn(content: string, position: number): { line: number; column: number } {
    const lines = content.slice(0, position).split('\n')
    return { line: lines.length, column: lines.at(-1)!.length + 1 }
  }
}
