import { fitLineEnds } from '@lumet/core/fit-line-ends'
import { readRegularFileSync } from '../../utils/regular-files'
import {
  detectAppConfigFileType,
  detectConfigFileType,
  validateConfigFileContent,
} from '../../config/validation/config-file-kinds'
import { formatValidationResult } from '../../config/validation/validation-result'

/** Why a write would leave a configuration file of the app invalid. Nothing for any other write. */
export function validateConfigWrite(
  toolName: string,
  input: Record<string, unknown>,
  workspaceRoot: string,
): string | undefined {
  const { file_path: path } = input
  if ((toolName !== 'Write' && toolName !== 'Edit') || typeof path !== 'string' || !path) return undefined
  const file = detectConfigFileType(path, workspaceRoot) ?? detectAppConfigFileType(path)
  if (!file) return undefined
  const content = toolName === 'Write' ? input.content : readEdited(path, input)
  const result = typeof content === 'string' && content ? validateConfigFileContent(file, content) : null
  if (!result || result.valid) return undefined
  return [
    `Cannot write invalid config to ${file.displayFile}.`,
    formatValidationResult(result),
    'Fix the errors above and try again.',
  ].join('\n\n')
}

/** What the edit will leave in the file; nothing where it can't be read, and then the edit fails by itself. */
function readEdited(
  path: string,
  { old_string: before, new_string: after, replace_all: all }: Record<string, unknown>,
) {
  if (typeof before !== 'string' || typeof after !== 'string' || !before) return undefined
  try {
    const text = readRegularFileSync(path).toString()
    const old = fitLineEnds(before, text, before)
    const replace = () => fitLineEnds(after, text, before)
    return all ? text.replaceAll(old, replace) : text.replace(old, replace)
  } catch {
    return undefined
  }
}
