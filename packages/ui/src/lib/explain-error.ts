/** What failures of models and databases mean, the first that fits. Their own texts are English and for experts. */
const KNOWN_ERRORS = [
  [/^No model is set up yet/, 'noModel'],
  [/^The model endpoint .* can't be reached/, 'modelAway'],
  [/^The model's answer broke off/, 'modelBrokeOff'],
  [/^The model endpoint answered[^]*\/compact/, 'chatTooLong'],
  [/^The model endpoint answered (402|[^]*(insufficient|balance|quota|欠费|余额))/i, 'modelCredit'],
  [/^The model endpoint answered (401|403)/, 'modelKey'],
  [/^The model endpoint answered 429/, 'modelBusy'],
  [/^The model endpoint (failed|answered 5)/, 'modelFailed'],
  [/^The model endpoint answered/, 'modelRefused'],
  [/(password|authentication) (authentication )?failed|role .* does not exist/, 'databasePassword'],
  [/database .* does not exist/, 'databaseMissing'],
  [/^Database connection error/, 'databaseAway'],
  [/relation .* does not exist/, 'tableMissing'],
  [/column .* does not exist/, 'columnMissing'],
  [/permission denied for/, 'databaseRights'],
  [/syntax error at/, 'sqlSyntax'],
] as const

/** The key of a text that says what went wrong, to stand above the failure's own text. */
export function explainError(text: string) {
  const known = KNOWN_ERRORS.find(([pattern]) => pattern.test(text))
  return known && (`knownErrors.${known[1]}` as const)
}
