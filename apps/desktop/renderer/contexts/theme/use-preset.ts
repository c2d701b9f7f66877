import { useEffect, useState } from 'react'
import { BUILT_IN_LOOK, isBuiltInLook, loadPreset, type LoadedPreset } from './load-preset'

/** The last loaded preset stays until the next one is there. */
export function usePreset(themeId: string): LoadedPreset {
  const [loaded, setLoaded] = useState(BUILT_IN_LOOK)
  useEffect(() => {
    let wanted = true
    if (isBuiltInLook(themeId)) setLoaded(BUILT_IN_LOOK)
    else void loadPreset(themeId).then((preset) => wanted && setLoaded(preset))
    return () => {
      wanted = false
    }
  }, [themeId])
  return loaded
}
