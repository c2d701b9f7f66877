const UNREAD = {
  location: 'a location',
  contact: 'a contact',
  video_note: 'a video message',
  poll: 'a poll',
}

/** Says in a message's text what it holds that no agent gets: whoever sent it must not wait for an answer to it. */
export function nameUnread(message: { text?: string } | undefined): void {
  const found = Object.entries(UNREAD).find(([kind]) => message && kind in message)
  if (message && found) message.text = `(Sent ${found[1]}, which can't be read from Telegram.)`
}
