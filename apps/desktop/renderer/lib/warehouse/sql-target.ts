/** What SQL is run on. Without a data source, that of the workspace. */
export interface SqlTarget {
  workspaceId: string
  dataSourceId?: string
  /** In place of the data source's own. */
  database?: string
}
