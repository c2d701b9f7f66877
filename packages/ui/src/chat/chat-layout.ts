/** The column that a chat is written in, as classes. */
export const CHAT_LAYOUT = {
  maxWidth: 'max-w-[760px]',
  containerPadding: 'px-4 py-8',
  messageSpacing: 'space-y-3',
  userMessagePadding: 'pt-4 pb-2',
}
