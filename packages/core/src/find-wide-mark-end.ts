/**
 * Where a text can be cut that has few blanks: behind the last sentence or clause that ends in it. The only blank of a
 * Chinese text may stand near its start. 0 when there is no such place.
 */
export const findWideMarkEnd = (text: string): number =>
  1 + Math.max(...[...'。！？；，'].map((mark) => text.lastIndexOf(mark)))
