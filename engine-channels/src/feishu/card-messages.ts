/*
 * Sends texts as cards and changes cards that were sent before. Text and options go through build,
 * which adds the channel's folding settings and makes the JSON string that the request carries;
 * post and updateCard hand it to the api. A growing answer starts with createStreamingCard, whose
 * id the caller keeps and gives to updateCard until a call with finished. Failures are logged here
 * and come back as an empty id or false, and send throws just when the text must arrive.
 */
import { errorText } from '@lumet/core/error-text'
import { untilReached } from '../base/until-reached'
import { textOf } from '../text/read-fields'
import { buildCardContent, type CardOptions, type Folding } from './card-content'
import { extractTitle, splitChunks, tablesAsCode } from './card-text'
import { isSafeId, type FeishuOpenApi } from './open-api'
import { FEISHU_RUNNING_STATUS_LABEL } from './status-labels'

/** Everything that the bot writes is a card. */
export class CardMessages {
  constructor(
    readonly api: FeishuOpenApi,
    private readonly folding: Folding,
  ) {}

  private build(text: string, options: CardOptions) {
    // The options of the single call come last, so they win over the channel's folding.
    const card = buildCardContent(text, { ...this.folding, ...options })
    return { msg_type: 'interactive', content: JSON.stringify(card) }
  }

  private post(name: string, chatId: string, text: string, options: CardOptions) {
    return this.api.call({
      name,
      method: 'POST',
      path: '/im/v1/messages?receive_id_type=chat_id',
      body: { receive_id: chatId, ...this.build(text, options) },
    })
  }

  /** Sends a text in as many cards as it takes. Fails with the first one that `mustArrive`. */
  async send(
    chatId: string,
    text: string,
    { mustArrive = false, title = extractTitle(text) } = {},
  ): Promise<void> {
    // Pieces go out one after the other, so they arrive in reading order. A piece that fails is
    // logged and the next one is still tried, unless mustArrive ends the loop.
    for (const [index, chunk] of splitChunks(text).entries()) {
      const post = (content: string) =>
        untilReached(() =>
          this.post('sendMessage', chatId, content, { title: index === 0 ? title : `${title} (cont.)` }),
        )
      try {
        const plain = tablesAsCode(chunk)
        await post(chunk).catch((error: unknown) => {
          // Without a table both texts are equal, and a second try would send the same card again.
          if (plain === chunk) throw error
          return post(plain)
        })
      } catch (error) {
        this.api.logFailure('sendMessage', error)
        if (mustArrive) throw new Error(`Feishu sendMessage failed: ${errorText(error)}`, { cause: error })
      }
    }
  }

  /** A card that will grow. Gives its id, or an empty one when there is none. */
  async createStreamingCard(chatId: string, text: string, title: string): Promise<string> {
    try {
      // Not repeated here: a failure gives the empty id at once, and the caller goes on without a
      // card.
      const { message_id } = await this.post('createStreamingCard', chatId, text, this.streaming(title))
      return textOf(message_id)
    } catch (error) {
      this.api.logFailure('createStreamingCard', error)
      return ''
    }
  }

  /**
   * An absent label becomes the running one through the default value, also when updateCard passes
   * undefined.
   */
  private streaming(title: string, statusLabel = FEISHU_RUNNING_STATUS_LABEL): CardOptions {
    return { title, isStreaming: true, showStopButton: true, statusLabel }
  }

  /** True when the card shows it. */
  async updateCard(
    messageId: string,
    text: string,
    { title, finished, statusLabel }: { title: string; finished?: boolean; statusLabel?: string },
  ): Promise<boolean> {
    // The id becomes part of the request path, so it is checked before the path is built.
    if (!isSafeId(messageId)) return false
    // A finished card gets neither isStreaming nor the stop button, which turns its header green.
    const options = finished ? { title, statusLabel } : this.streaming(title, statusLabel)
    const update = () =>
      this.api.call({
        name: 'updateCard',
        method: 'PATCH',
        path: `/im/v1/messages/${messageId}`,
        body: this.build(text, options),
      })
    try {
      // While the answer grows, the next update tries again.
      await (finished ? untilReached(update) : update())
      return true
    } catch (error) {
      this.api.logFailure('updateCard', error)
      return false
    }
  }
}
