/*
 * Fills one RPC server with its handlers: first the core families, which get the context, then the
 * desktop's, which get the host instead.
 */
import type { HandlerDeps, ServerHandlerContext } from '@lumet/server-core/handlers/handler-deps'
import { registerCoreRpcHandlers } from '@lumet/server-core/handlers/register-core-handlers'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { DesktopHost } from './desktop-host'
import { registerBrowserHandlers } from './browser-pane'
import { registerPetWindowGuiHandlers } from './pet-window'
import { registerSettingsGuiHandlers } from './settings-gui'
import { registerSystemGuiHandlers } from './system-gui'
import { registerWindowDragGuiHandlers } from './window-drag'
import { registerWorkspaceGuiHandlers } from './workspace-gui'

/** The families that every server has, and those that need a desktop. */
export function registerAllRpcHandlers(
  server: RpcServer,
  deps: HandlerDeps,
  context: ServerHandlerContext,
  host: DesktopHost,
): void {
  registerCoreRpcHandlers(server, deps, context)
  registerGuiRpcHandlers(server, deps, host)
}

/**
 * The system, workspace and window drag families are also registered by serveOwnWindows, whose
 * host has only a shell and windows, so they must not rely on more. The browser, settings and pet
 * families take the full DesktopHost and are registered here alone.
 */
function registerGuiRpcHandlers(server: RpcServer, deps: HandlerDeps, host: DesktopHost): void {
  registerSystemGuiHandlers(server, deps, host)
  registerWorkspaceGuiHandlers(server, host)
  registerBrowserHandlers(server, host)
  registerSettingsGuiHandlers(server, host)
  registerWindowDragGuiHandlers(server, host)
  registerPetWindowGuiHandlers(server, host)
}
