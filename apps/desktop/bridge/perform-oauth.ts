import { invoke } from '@lumet/shared/protocol/contract'
import { OAUTH, type OAuthFlow } from '@lumet/shared/protocol/contracts/oauth'
import { callOverCuts } from '../transport/call-over-cuts'
import type { OAuthRequest, OAuthResult } from '../transport/desktop-api'
import type { TransportClient } from '../transport/transport-client'
import { openPage } from './answer-servers'
import type { MainProcess } from './main-process'

/**
 * Signs the user in to a source. Browser and callback are on this machine, while the source may lie on another
 * server, so the two are brought together here.
 */
export async function performOAuth(
  { sourceSlug, sessionId, authRequestId }: OAuthRequest,
  client: Pick<TransportClient, 'invoke' | 'onConnectionStateChanged'>,
  main: MainProcess,
): Promise<OAuthResult> {
  let callbackId: string | undefined
  let flow: OAuthFlow | undefined
  try {
    const callback = await main.call('oauth:openCallback')
    callbackId = callback.id
    const callbackUrl = `${callback.url}/callback`
    const started = await invoke(client, OAUTH.startOAuth, {
      sourceSlug,
      callbackUrl,
      sessionId,
      authRequestId,
    })
    flow = { flowId: started.flowId, state: started.state }
    const awaited = main.call('oauth:awaitCallback', callbackId, started.state)
    awaited.catch(() => {
      // Heard of below, unless no browser opens.
    })
    await openPage(main, started.authUrl)

    const answer = await awaited
    const refusal = refusalIn(answer, flow.state)
    if (refusal) {
      await invoke(client, OAUTH.cancelOAuth, flow)
      return { success: false, error: refusal }
    }
    const completion = { ...flow, code: answer.code! }
    // The browser has said already that all went well.
    const line = { onTransportConnectionStateChanged: client.onConnectionStateChanged.bind(client) }
    const { success, error, email } = await callOverCuts(line, () =>
      invoke(client, OAUTH.completeOAuth, completion),
    )
    return { success, error, email }
  } catch (error) {
    if (flow) invoke(client, OAUTH.cancelOAuth, flow).catch(() => {})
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
