/**
 * Types the two plugins that are handed to turndown's `use`.
 */
declare module '@joplin/turndown-plugin-gfm' {
  import type TurndownService from 'turndown'

  export const tables: TurndownService.Plugin
  export const strikethrough: TurndownService.Plugin
}
