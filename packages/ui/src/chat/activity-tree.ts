import type { ActivityItem } from './turn-types'

export interface ActivityNode {
  activity: ActivityItem
  children: ActivityNode[]
}

/** Steps of a sub-agent stand below the call that started it, wherever they came in. */
export function buildActivityTree(activities: readonly ActivityItem[]): ActivityNode[] {
  const nodes = activities.map((activity): ActivityNode => ({ activity, children: [] }))
  const parents = new Map(nodes.map((node) => [node.activity.toolUseId, node]))
  return nodes.filter((node) => {
    const { parentId, toolUseId } = node.activity
    const parent = parentId === undefined || parentId === toolUseId ? undefined : parents.get(parentId)
    parent?.children.push(node)
    return !parent
  })
}

/** Names a group of steps also after a restart. */
export function activityGroupId({ toolUseId, id }: ActivityItem): string {
  return toolUseId ?? id
}
