import { trimPasted } from './trim-pasted'

/** For what a machine reads: Chinese input methods write letters, digits and signs of full width, and other stops. */
export const toHalfWidth = (text: string): string => text.normalize('NFKC').replaceAll('。', '.')

/** The same for a whole address: what follows its host may hold such signs. */
export const toPlainAddress = (typed: string): string =>
  trimPasted(typed).replace(/^[^:：/／]+[:：][/／]{2}[^/／?？#]*[/／?？]?/, toHalfWidth)
