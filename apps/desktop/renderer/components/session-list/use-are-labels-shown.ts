/*
 * Labels are shown only with the feature switched on and at least one label defined.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { useAtomValue } from 'jotai'
import { labelsAtom } from '@/atoms/page-cells'

export function useAreLabelsShown(): boolean {
  const labels = useAtomValue(labelsAtom)
  return FEATURE_FLAGS.sessionLabelsUi && labels.length > 0
}
