/** One file of a folder that travels to another place as JSON. */
export interface BundleFile {
  /** With "/" between its segments on every platform. */
  relativePath: string
  contentBase64: string
  size: number
}
