/** The text styles that all rows and controls of settings share. */
export const settingsUI = {
  label: 'text-sm font-medium wrap-anywhere',
  description: 'text-sm wrap-anywhere text-muted-foreground',
  descriptionSmall: 'text-xs text-muted-foreground',
  labelDescriptionGap: 'mt-0',
  labelGroup: 'space-y-0',
}
