import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'
import type { OAuthRequest, OAuthResult } from '../transport/desktop-api'
import { openExternal } from './answer-servers'
import type { MainProcess } from './main-process'

interface Flow {
  flowId: string
  state: string
}

/**
 * Signs the user in to a source. Browser and callback are on this machine, while the source may lie on another
 * server, so the two are brought together here.
 */
export async function performOAuth(
  { sourceSlug, sessionId, authRequestId }: OAuthRequest,
  client: Pick<RpcClient, 'invoke'>,
  main: MainProcess,
): Promise<OAuthResult> {
  let callbackId: string | undefined
  let flow: Flow | undefined
  try {
    const callback = await main.call('oauth:openCallback')
    callbackId = callback.id
    const callbackUrl = `${callback.url}/callback`
    const started = (await client.invoke(RPC_CHANNELS.oauth.START, {
      sourceSlug,
      callbackUrl,
      sessionId,
      authRequestId,
    })) as Flow & { authUrl: string }
    flow = { flowId: started.flowId, state: started.state }
    await openExternal(main, started.authUrl)

    const answer = await main.call('oauth:awaitCallback', callbackId)
    const refusal = refusalIn(answer, flow.state)
    if (refusal) {
      await client.invoke(RPC_CHANNELS.oauth.CANCEL, flow)
      return { success: false, error: refusal }
    }
    const result = await client.invoke(RPC_CHANNELS.oauth.COMPLETE, { ...flow, code: answer.code })
    const { success, error, email } = result as OAuthResult
    return { success, error, email }
  } catch (error) {
    if (flow) client.invoke(RPC_CHANNELS.oauth.CANCEL, flow).catch(() => {})
    return { success: false, error: error instanceof Error ? error.message : 'OAuth flow failed' }
  } finally {
    if (callbackId) main.call('oauth:closeCallback', callbackId).catch(() => {})
  }
}

function refusalIn(answer: Record<string, string>, state: string): string | undefined {
  if (answer.error) return answer.error_description || answer.error
  if (!answer.code) return 'No authorization code received'
  // Another page could send the browser here with a code of its own.
  if (answer.state !== state) return 'The sign-in answer belongs to another request'
  return undefined
}
