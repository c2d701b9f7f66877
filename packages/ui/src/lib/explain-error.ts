import { MODEL_FAILURES } from '@lumet/shared/dadud/errors/model-failures'

/** What failures of models, databases and files mean, the first that fits. Their own texts are English and for experts. */
const KNOWN_ERRORS = [
  ...MODEL_FAILURES,
  [/on its way to another server/, 'betweenServers'],
  [/data source not bound to this workspace/, 'noDataSource'],
  [/^The host was changed/, 'passwordForHost'],
  // A whole connection string, a command or a port stands in the field of the host.
  [/^Database connection error at ([a-z:]+:\/\/|[\w.-]+:\d+:\d+: |[^\s:]+ )/, 'hostAlone'],
  [
    /(password|authentication) (authentication )?failed|no password supplied|role .* does not exist/,
    'databasePassword',
  ],
  [/no pg_hba\.conf entry/, 'databaseNotAllowed'],
  [/database .* does not exist/, 'databaseMissing'],
  [/settings\.json is not valid JSON/, 'settingsDamaged'],
  // What the database itself refuses begins with FATAL: then it was reached.
  [/^Database connection error(?![^]*FATAL)/, 'databaseAway'],
  // How every refusal of a database without the semantic layer's prerequisites ends, in Chinese for everybody.
  [/请参考公共云文档/, 'databaseNotReady'],
  [/relation .* does not exist/, 'tableMissing'],
  [/column .* does not exist/, 'columnMissing'],
  [/permission denied for/, 'databaseRights'],
  [/syntax error at/, 'sqlSyntax'],
  [/No program was found that opens it/, 'noProgram'],
  [/This lies on the machine of the server/, 'onServer'],
  [/The file does not exist|ENOENT/, 'fileMissing'],
  [/EACCES|EPERM/, 'fileRights'],
  [/ENOSPC|EDQUOT/, 'diskFull'],
  [/EROFS/, 'diskReadOnly'],
] as const

/** The key of a text that says what went wrong, to stand above the failure's own text. */
export function explainError(text: string) {
  const known = KNOWN_ERRORS.find(([pattern]) => pattern.test(text))
  return known && (`knownErrors.${known[1]}` as const)
}
