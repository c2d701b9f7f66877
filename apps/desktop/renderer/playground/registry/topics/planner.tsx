/*
 * Lists the planner board and the palette of its sync states in the playground. Neither entry has
 * controls, variants or mock data, so both components must be able to render without any props.
 */
import { PlannerBoard } from '../../demos/planner/PlannerBoard'
import { PlannerSyncStatePalette } from '../../demos/planner/SyncStatePalette'
import { entry } from '../entry'

export const plannerComponents = [
  entry({
    id: 'planner-things-board',
    name: 'Planner Board',
    category: 'Planner',
    description: 'Tasks to drag into order, with notes and the sessions that worked on them',
    component: PlannerBoard,
    layout: 'full',
  }),
  entry({
    id: 'planner-sync-palette',
    name: 'Planner Sync Palette',
    category: 'Planner',
    description: 'Visual language for task_session_links_local sync states.',
    component: PlannerSyncStatePalette,
  }),
]
