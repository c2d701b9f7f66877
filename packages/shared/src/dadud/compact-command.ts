/** Whether a message has the engine put a summary in place of the conversation. Everybody who looks for it asks here. */
export const isCompactCommand = (message: string): boolean => /^\s*\/compact(\s|$)/.test(message)
