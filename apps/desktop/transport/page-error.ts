/** What went wrong in a page, in words that may leave the machine. */
export interface PageError {
  message: string
  stack?: string
  /** What the page noted shortly before, the newest last. */
  breadcrumbs?: Breadcrumb[]
}

export interface Breadcrumb {
  timestamp: number
  level: 'info' | 'warn' | 'error'
  message: string
  data?: Record<string, string | number | boolean>
}
