/** Keeps the screen awake while it is switched on. A hidden page loses its lock and asks again when shown. */
export function createWakeLock(): (on: boolean) => void {
  let wanted = false
  let lock: WakeLockSentinel | undefined
  const update = async () => {
    if (!wanted) {
      await lock?.release()
      lock = undefined
    } else if (document.visibilityState === 'visible' && (!lock || lock.released)) {
      lock = await navigator.wakeLock.request('screen').catch(() => undefined)
      if (!wanted) await update()
    }
  }
  document.addEventListener('visibilitychange', () => void update())
  return (on) => {
    wanted = on
    void update()
  }
}
