/**
 * Sorts file names into three kinds of icon by their extension alone, written here in lower case.
 */
const CODE_EXTENSIONS = new Set(
  (
    'ts tsx js jsx mjs cjs py rs go java rb swift kt c cpp h hpp cs css scss less html vue svelte json yaml yml toml ' +
    'xml sh bash zsh fish md mdx sql graphql proto'
  ).split(' '),
)
const IMAGE_EXTENSIONS = new Set('png jpg jpeg gif svg webp ico bmp tiff tif avif heic heif'.split(' '))

export function getFileIconType(fileName: string): 'code' | 'image' | 'generic' {
  // Without a dot the whole name is looked up: "Makefile" becomes "makefile" and ends as generic.
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()
  if (CODE_EXTENSIONS.has(extension)) return 'code'
  return IMAGE_EXTENSIONS.has(extension) ? 'image' : 'generic'
}
