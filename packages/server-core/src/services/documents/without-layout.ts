/** Borders, widths, fonts and the like, and in which session each piece was written. */
const LAYOUT =
  /<w:(tcBorders|tblBorders|pBdr)>.*?<\/w:\1>|<w:(?:tcW|spacing|jc|bidi|vAlign|rFonts|lang|color|shd|szCs|sz)\s[^>]*\/>| w:rsid\w*="[^"]*"/gs

/**
 * Layout is most of a long text document. Who reads the text on needs none of it, yet would hold it all in memory, and a
 * thousand pages with tables would be too large.
 */
export const withoutLayout = (xml: string): string => xml.replace(LAYOUT, '')
