/*
 * Reads texts from JSON-RPC parameters: what is absent, empty or no string counts as missing,
 * which requireText answers with an invalid-params error.
 */
import { INVALID_PARAMS, JsonRpcError, type JsonRpcParams } from '@lumet/shared/utils/json-rpc-peer'

export function refuse(text: string): JsonRpcError {
  return new JsonRpcError(INVALID_PARAMS, text)
}

export function optionalText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}

export function requireText(params: JsonRpcParams, name: string): string {
  const text = optionalText(params[name])
  if (text === undefined) throw refuse(`${name} is missing`)
  return text
}
