const STORED_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}_(?=.)/

/** A stored attachment's own name, without the id that keeps it apart from others of the same name. */
export const attachmentName = (storedName: string): string => storedName.replace(STORED_ID, '')
