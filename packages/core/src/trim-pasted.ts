/** Chats and documents put marks that take no room around what is copied from them: a key would be refused for one. */
export const trimPasted = (text: string): string => text.replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '')
