/*
 * Holds what the user is told and offered for each kind of error, and whether a retry makes sense.
 * Two small builders shape the entries: `final` for errors that the same request would not get
 * past, `passing` for those that may be retried, with the retry action put first. The keys of the
 * table form the `ErrorCode` type. The two functions at the end judge a finished `TypedError` by
 * its own code and retry fields, without looking at the table.
 */
import type { ErrorAction } from '../../sessions/message-types'
import type { TypedError } from '../backend-events'

/**
 * Picked from `TypedError` so that the entries stay in step with it. The code is left out because
 * it is the entry's key in the table.
 */
type ErrorDefinition = Pick<TypedError, 'title' | 'message' | 'actions' | 'canRetry' | 'retryDelayMs'>

/**
 * One object shared by every `passing` entry, so changing it in place would change them all.
 */
const retry: ErrorAction = { key: 'r', label: 'Retry', action: 'retry' }
const openWorkspaceMenu: ErrorAction = { key: 'w', label: 'Open workspace menu', command: '/workspace' }
/**
 * Makes a new action each time, because the label depends on the error while the key and the
 * target stay the same.
 */
const openSettings = (label: string): ErrorAction => ({
  key: 's',
  label,
  command: '/settings',
  action: 'settings',
})

/**
 * Leaves `retryDelayMs` unset. With no actions given the list is empty, not missing, as for
 * `image_too_large`.
 */
const final = (title: string, message: string, ...actions: ErrorAction[]): ErrorDefinition => ({
  title,
  message,
  actions,
  canRetry: false,
})

/** With a delay, the same request may go out again by itself. */
const passing = (
  title: string,
  message: string,
  retryDelayMs?: number,
  ...more: ErrorAction[]
): ErrorDefinition => ({ title, message, actions: [retry, ...more], canRetry: true, retryDelayMs })

/** What can go wrong between the app and a model, and what the user can do about it. */
export const ERROR_DEFINITIONS = {
  invalid_api_key: final(
    'Invalid API Key',
    'Your API key was rejected. It may be invalid or expired.',
    openSettings('Update API key'),
  ),
  invalid_credentials: final(
    'Invalid Credentials',
    'Your API key or OAuth token is missing or invalid.',
    openSettings('Update credentials'),
  ),
  expired_oauth_token: final(
    'Session Expired',
    'Your session has expired. Please try signing in again.',
    { key: 'r', label: 'Re-authenticate', action: 'reauth' },
    openSettings('Switch API setup'),
  ),
  token_expired: final(
    'Workspace Session Expired',
    'Your workspace authentication has expired. Please re-authenticate the workspace.',
    openWorkspaceMenu,
  ),
  rate_limited: passing('Rate Limited', 'Rate limit reached. Will auto-retry shortly.', 5000),
  service_error: passing(
    'Service Error',
    'The AI service is temporarily unavailable. This usually resolves on its own.',
    2000,
  ),
  service_unavailable: passing(
    'Service Unavailable',
    'The AI service is experiencing issues. All credentials appear valid. Try again in a moment.',
    2000,
  ),
  network_error: passing(
    'Connection Error',
    'Could not reach the AI service. Check your internet connection or VPN settings.',
    1000,
  ),
  proxy_error: passing(
    'Network Proxy Error',
    'A proxy, firewall, or captive portal intercepted the API request and returned an HTML page instead of the expected response.',
    2000,
    openSettings('Check proxy settings'),
  ),
  mcp_auth_required: final(
    'Workspace Authentication Required',
    'Your workspace connection needs to be re-authenticated.',
    openWorkspaceMenu,
  ),
  mcp_unreachable: passing(
    'MCP Server Unreachable',
    'Cannot connect to the Lumet MCP server. Check your network connection.',
    2000,
  ),
  billing_error: final(
    'Payment Required',
    'Your account has a billing issue. Check your provider account status.',
    openSettings('Update credentials'),
  ),
  model_no_tool_support: final(
    'Model Does Not Support Tools',
    'The selected model does not support tool/function calling, which is required for Orvan Code. Please choose a Orvan model with tool support.',
    openSettings('Change model'),
  ),
  invalid_model: final(
    'Invalid Model',
    'The selected model was not found. Please check your model configuration in settings.',
    openSettings('Change model'),
  ),
  data_policy_error: final(
    'Data Policy Restriction',
    'The model provider blocked this request due to your data policy settings. Change your privacy settings there to allow this model.',
    openSettings('Open Settings'),
  ),
  invalid_request: passing('Invalid Request', 'The API rejected this request.'),
  image_too_large: final(
    'Image Too Large',
    'The image exceeds API limits (max 8000px or 5MB). Please resize or use a smaller image.',
  ),
  answer_cut: final('Answer Cut Off', 'The answer ended before it was complete.'),
  provider_error: passing(
    'AI Provider Error',
    'The AI provider is experiencing issues. This usually resolves on its own — retry in a moment.',
    5000,
  ),
  unknown_error: passing(
    'Error',
    'Something went wrong. If this persists, check the provider status page or retry.',
  ),
} satisfies Record<string, ErrorDefinition>

/**
 * Since the table is checked with `satisfies` and not annotated as a Record, its keys keep their
 * exact names, and a new entry extends this type by itself.
 */
export type ErrorCode = keyof typeof ERROR_DEFINITIONS

/**
 * Plain strings to the compiler, so a code renamed in the table has to be renamed here by hand.
 */
const BILLING_CODES = ['billing_error', 'invalid_api_key', 'expired_oauth_token']

/**
 * True for a rejected key and an expired sign-in as well as for a payment problem, but not for
 * `invalid_credentials` or `token_expired`.
 */
export function isBillingError({ code }: TypedError): boolean {
  return BILLING_CODES.includes(code)
}

/**
 * `rate_limited` with its 5000 ms qualifies; `invalid_request` may be retried but has no delay, so
 * it does not; `billing_error` fails at `canRetry`. A delay of 0 would count as set.
 */
export function canAutoRetry({ canRetry, retryDelayMs }: TypedError): boolean {
  return canRetry && retryDelayMs !== undefined
}
