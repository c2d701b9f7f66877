export type AnnotationSelector =
  | { type: 'text-position'; start: number; end: number }
  | { type: 'text-quote'; exact: string; prefix?: string; suffix?: string }

/** A highlight or note of the user's on one message. */
export interface AnnotationV1 {
  id: string
  schemaVersion: 1
  createdAt: number
  updatedAt?: number
  intent: string
  body: { type: string; [key: string]: unknown }[]
  target: {
    source: { sessionId: string; messageId: string }
    selectors: AnnotationSelector[]
  }
  style?: { color?: string; [key: string]: unknown }
  meta?: {
    followUp?: { text: string; lastSentAt?: number; lastSentText?: string }
    [key: string]: unknown
  }
}
