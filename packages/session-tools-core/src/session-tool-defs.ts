import { browserTool } from './browser/browser-tool'
import { listMessagingChannels } from './messaging/list-messaging-channels'
import { unbindMessagingChannel } from './messaging/unbind-messaging-channel'
import { callLlm } from './models/call-llm'
import { submitPlan } from './plans/submit-plan'
import { scriptSandbox } from './scripts/script-sandbox'
import { transformData } from './scripts/transform-data'
import type { SessionToolDef } from './session-tool'
import { getSessionInfo } from './sessions/get-session-info'
import { listSessions } from './sessions/list-sessions'
import { sendDadudMessage } from './sessions/send-dadud-message'
import { setSessionLabels } from './sessions/set-session-labels'
import { setSessionStatus } from './sessions/set-session-status'
import { spawnSession } from './sessions/spawn-session'
import { googleOAuthTrigger, microsoftOAuthTrigger, slackOAuthTrigger } from './sources/provider-sign-in'
import { sourceCredentialPrompt } from './sources/source-credential-prompt'
import { sourceOAuthTrigger } from './sources/source-oauth-trigger'
import { sourceTest } from './sources/source-test'
import { renderTemplate } from './templates/render-template'
import { sendDeveloperFeedback } from './user/send-developer-feedback'
import { updateUserPreferences } from './user/update-user-preferences'
import { configValidate } from './validation/config-validate'
import { mermaidValidate } from './validation/mermaid-validate'
import { skillValidate } from './validation/skill-validate'

/** In the order in which the agent sees them. */
export const SESSION_TOOL_DEFS: readonly SessionToolDef[] = [
  submitPlan,
  configValidate,
  skillValidate,
  mermaidValidate,
  sourceTest,
  sourceOAuthTrigger,
  googleOAuthTrigger,
  slackOAuthTrigger,
  microsoftOAuthTrigger,
  sourceCredentialPrompt,
  updateUserPreferences,
  transformData,
  scriptSandbox,
  renderTemplate,
  sendDeveloperFeedback,
  setSessionLabels,
  setSessionStatus,
  getSessionInfo,
  listSessions,
  sendDadudMessage,
  listMessagingChannels,
  unbindMessagingChannel,
  callLlm,
  spawnSession,
  browserTool,
]
