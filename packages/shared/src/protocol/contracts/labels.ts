/*
 * Ties the requests that list, create and delete a workspace's labels to their channels. The
 * change push carries only the workspace id, so a listener has to list the labels again to see
 * what is new.
 */
import type { CreateLabelInput, LabelConfig } from '../../labels/label-types'
import { call, push } from '../contract'

export const LABELS = {
  listLabels: call<(workspaceId: string) => Promise<LabelConfig[]>>('labels:list'),
  createLabel: call<(workspaceId: string, label: CreateLabelInput) => Promise<LabelConfig>>('labels:create'),
  deleteLabel: call<(workspaceId: string, labelId: string) => Promise<{ stripped: number }>>('labels:delete'),
  onLabelsChanged: push<[workspaceId: string]>('labels:changed'),
}
