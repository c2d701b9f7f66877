/*
 * Joins the panes of the built-in browser to the RPC server in both directions. Events of the
 * instances go out to all windows of the app, and calls come in through guards. Each call must
 * come from an own window; beyond that, onPane skips panes that are gone, and getFree refuses
 * pages in which an agent is at work. So which guard a handler uses decides whether a user can
 * still act while the agent does: stopping, hiding and closing stay possible, navigating and
 * clicking do not.
 */
import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { BROWSER_PANE, type BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { Win } from '../../shell/shell-types'
import type { BrowserInstance } from '../browser/browser-instances'
import { reload, stopLoading, unlessSeen } from '../browser/page/navigation'
import { handleDeepLink } from '../deep-links/handle-deep-link'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

/** The built-in browser, for the windows of this app alone. */
export function registerBrowserHandlers(server: RpcServer, { windows, browser }: DesktopHost): void {
  const { instances, operationsOf } = browser
  const requireOwnWindow = (ctx: RequestContext): Win => {
    const own = findOwnWindow(windows, ctx)
    if (!own) throw new Error('The browser serves the windows of its own app only')
    return own
  }
  // The same pane looks different to each window: when it is docked in window 2, window 2 is told
  // true and window 1 false. A pane without a dock window gives false everywhere.
  const describeFor = (window: Win, { info, dockWindow }: BrowserInstance): BrowserInstanceInfo => ({
    ...info,
    isDockedHere: info.presentation === 'docked' && dockWindow?.id === window.id,
  })
  const tellAll = (tell: (window: Win) => void) => {
    for (const { window } of windows.getAllWindows()) tell(window)
  }
  instances.listen({
    // The description is made anew inside the loop, because one shared by all windows would be
    // wrong about where the pane is docked. The two events below carry only the id and need no
    // such care.
    changed: (instance) =>
      tellAll((window) =>
        windows.pushToWindow(
          window,
          BROWSER_PANE['browserPane.onStateChanged'],
          describeFor(window, instance),
        ),
      ),
    removed: (id) =>
      tellAll((window) => windows.pushToWindow(window, BROWSER_PANE['browserPane.onRemoved'], id)),
    interacted: (id) =>
      tellAll((window) => windows.pushToWindow(window, BROWSER_PANE['browserPane.onInteracted'], id)),
  })

  /** A pane that is gone needs nothing done any more. */
  const onPane =
    <Args extends unknown[]>(act: (instance: BrowserInstance, own: Win, ...args: Args) => unknown) =>
    async (ctx: RequestContext, id: string, ...args: Args): Promise<void> => {
      // The caller is checked before the pane is looked up, so a foreign caller gets an error even
      // for an id that no longer exists.
      const own = requireOwnWindow(ctx)
      const instance = instances.find(id)
      if (instance) await act(instance, own, ...args)
    }
  /** The agent's page is not for others to change. */
  const getFree = (ctx: RequestContext, id: string): BrowserInstance => {
    requireOwnWindow(ctx)
    const instance = instances.get(id)
    if (instance.info.dadudControlActive) throw new Error('An agent is at work in this page')
    return instance
  }
  // Asked for at each call, so the check for an agent is made anew each time and its outcome must
  // not be kept for later calls.
  const operations = (ctx: RequestContext, id: string) => operationsOf(getFree(ctx, id))

  registerHandlers(server, BROWSER_PANE, {
    'browserPane.create': (ctx, { id, show = false, presentation } = {}) => {
      const own = requireOwnWindow(ctx)
      // An id that is already present gives back that pane instead of a second one; an unknown id
      // is passed on to the new pane. Without an id there is nothing to look up.
      const present = id ? instances.find(id) : undefined
      // This check comes before anything is presented or shown, so a refused call changes nothing
      // about the pane.
      if (present?.info.dadudControlActive) throw new Error('An agent is at work in this page')
      const instance = present ?? instances.create({ id, presentation })
      if (presentation) instances.present(instance, presentation)
      if (show) instances.show(instance, own)
      return instance.info.id
    },
    'browserPane.list': (ctx) => {
      const own = requireOwnWindow(ctx)
      return instances.all().map((instance) => describeFor(own, instance))
    },
    'browserPane.navigate': (ctx, id, text) => unlessSeen(operations(ctx, id).navigate(text)),
    'browserPane.goBack': (ctx, id) => unlessSeen(operations(ctx, id).goBack()),
    'browserPane.goForward': (ctx, id) => unlessSeen(operations(ctx, id).goForward()),
    'browserPane.reload': async (ctx, id) => {
      // Reloading works on the pane itself and not through the operations, since it also has to
      // know whether the page has crashed. The guard runs before the wait for the pane.
      const { pane, hasCrashed } = getFree(ctx, id)
      await reload(await pane, hasCrashed)
    },
    'browserPane.stop': onPane(async ({ pane }) => stopLoading(await pane)),
    'browserPane.focus': onPane((instance, own) => instances.show(instance, own)),
    'browserPane.hide': onPane((instance) => instances.hide(instance)),
    'browserPane.destroy': onPane((instance, own) => instances.close(instance, own)),
    'browserPane.dock': onPane((instance, own, area) => instances.dock(instance, own, area)),
    'browserPane.toggleDockExpanded': onPane((instance) => {
      // Only a docked pane has a size to toggle; for other presentations the call does nothing.
      const { presentation, dockExpanded } = instance.info
      if (presentation === 'docked') instances.change(instance, { dockExpanded: !dockExpanded })
    }),
    'browserPane.snapshot': (ctx, id) => operations(ctx, id).getAccessibilitySnapshot(),
    'browserPane.click': (ctx, id, ref, options) => operations(ctx, id).clickElement(ref, options),
    'browserPane.fill': async (ctx, id, ref, value) => {
      // The braces drop the result, so the caller learns only that the filling is done or has
      // failed.
      await operations(ctx, id).fillElement(ref, value)
    },
    'browserPane.select': (ctx, id, ref, value) => operations(ctx, id).selectOption(ref, value),
    'browserPane.screenshot': (ctx, id, options) => operations(ctx, id).screenshot(options),
    'browserPane.evaluate': (ctx, id, expression) => operations(ctx, id).evaluate(expression),
    'browserPane.scroll': (ctx, id, direction, pixels) => operations(ctx, id).scroll(direction, pixels),
    'browserPane.emptyStateLaunch': async (ctx, route) => {
      const own = requireOwnWindow(ctx)
      // The calling window's workspace comes first and the active one is the fallback; with
      // neither, nothing opens. For the workspace w1 and the route settings, the link ends in
      // workspace/w1/settings.
      const workspaceId = windows.getWorkspaceForWindow(own.id) ?? windows.getActiveWorkspaceId()
      if (workspaceId)
        await handleDeepLink(`${DEEP_LINK_SCHEME}://workspace/${workspaceId}/${route}`, windows)
    },
  })
}
