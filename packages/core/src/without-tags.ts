/** For titles and previews. What compares stays, as in "total <100 or >500". */
export const withoutTags = (text: string): string => text.replace(/<[/!a-z][^<>]*>/gi, '')
