/** Of an answer that came well, but not to its end: by the engine's reason to stop. */
export const CUT_ANSWERS: Record<string, string | undefined> = {
  max_tokens: "The model's answer was cut off at its greatest length",
  refusal: "The model's answer was cut off by a content filter",
}

/** As endpoints say it. They balance loads and have insufficient capacity as well. */
export const CREDIT_USED_UP = /balance(?!r)|quota|billing|insufficient.(credit|fund)|欠费|余额/i

/**
 * What the engine's words for a failed request to a model mean, the first that fits. They begin with how it failed, and
 * go on with the endpoint's own reason, of which the wording differs from service to service.
 */
export const MODEL_FAILURES = [
  [/^No model is set up yet/, 'noModel'],
  [/^The model .* is no longer connected/, 'modelGone'],
  [/^The model endpoint .* can't be reached/, 'modelAway'],
  [/^The model's answer broke off/, 'modelBrokeOff'],
  [/^The model's answer was cut off at/, 'answerCut'],
  [/^The model's answer was cut off by/, 'answerFiltered'],
  // Older chats name the command.
  [/^The model endpoint (answered|failed)[^]*(\/compact|fit into the model's context)/, 'chatTooLong'],
  [new RegExp(`^The model endpoint answered (402|[^]*(${CREDIT_USED_UP.source}))`, 'i'), 'modelCredit'],
  [/^The model endpoint answered (401|403)/, 'modelKey'],
  [
    /^The model endpoint answered 4(00|04|10|22)[^]*model[^]*(not exist|not found|not a valid|no longer|不存在)/i,
    'modelGone',
  ],
  [/^The model endpoint answered 4(00|04|22)[^]*(invalid|unknown|no such) model/i, 'modelGone'],
  [/^The model endpoint answered 429/, 'modelBusy'],
  [/^The model endpoint (failed|answered 5)/, 'modelFailed'],
  [/^The model endpoint answered/, 'modelRefused'],
] as const

export type ModelFailure = (typeof MODEL_FAILURES)[number][1]
