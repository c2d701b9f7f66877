/** Where a forwarded message comes from, as the Bot API gives it. */
interface MessageOrigin {
  /** Unix time. */
  date: number
  sender_user?: { id: number; first_name: string; last_name?: string }
  sender_user_name?: string
  sender_chat?: object
  chat?: object
}

/** Puts before a forwarded text whose words it holds: "I am ill tomorrow" is not said by whoever forwards it, nor now. */
export function withOrigin(
  text: string,
  { forward_origin: origin, from }: { forward_origin?: MessageOrigin; from?: { id: number } },
): string {
  // People bring their own notes, too, such as a pairing code.
  if (!origin || (origin.sender_user && origin.sender_user.id === from?.id)) return text
  const { date, sender_user: user, sender_user_name, sender_chat, chat = sender_chat } = origin
  const person = user && [user.first_name, user.last_name].filter(Boolean).join(' ')
  const name = person ?? sender_user_name ?? (chat && 'title' in chat ? String(chat.title) : 'somebody')
  const head = `Forwarded, written by ${name} on ${new Date(date * 1000).toString().slice(0, 21)}:`
  return text ? `${head}\n\n${text}` : head
}
