/** For what a machine reads: Chinese input methods write letters, digits and signs of full width, and other stops. */
export const toHalfWidth = (text: string): string => text.normalize('NFKC').replaceAll('。', '.')
