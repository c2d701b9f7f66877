/** What went wrong in a page, in words that may leave the machine. */
export interface PageError {
  message: string
  stack?: string
}
