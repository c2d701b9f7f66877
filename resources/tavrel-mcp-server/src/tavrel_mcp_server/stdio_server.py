"""The protocol: one JSON-RPC message a line, each tool call in a thread of its own."""

import json
import os
import sys
import threading
import time
import traceback
from typing import Any, TextIO

from .call_context import MOVED, CallContext
from .config_file import ConfigFile, clear_name
from .database.connections import cancel_query
from .tool_registry import SERVER_MARK, TOOLS, ToolError, describe_tools, run_tool

PROTOCOL_VERSION = "2024-11-05"
CANCEL_SECONDS = 2


def _stop(call: threading.Thread) -> None:
    """Until it ends: while it connects, and between two statements, the database has nothing to cancel."""
    while call.is_alive():
        cancel_query(call)
        call.join(0.5)


class StdioServer:
    def __init__(self, config: ConfigFile, source: TextIO, sink: TextIO):
        self._config = config
        self._source = source
        self._sink = sink
        self._writing = threading.Lock()
        self._threads: dict[Any, threading.Thread] = {}

    def serve(self) -> None:
        for line in self._source:
            if not line.strip():
                continue
            try:
                message = json.loads(line)
            except ValueError:
                self._send({"id": None, "error": {"code": -32700, "message": "Not a JSON message"}})
                continue
            if isinstance(message, dict):
                self._take(message)

    def cancel_calls(self) -> None:
        """Nobody waits for them any more; what the database does for them must end too."""
        calls = list(self._threads.values())
        threads = [threading.Thread(target=_stop, args=(call,), daemon=True) for call in calls]
        for thread in threads:
            thread.start()
        # The calls themselves still remove what they wrote in part.
        deadline = time.monotonic() + CANCEL_SECONDS
        for thread in (*threads, *calls):
            thread.join(max(0, deadline - time.monotonic()))

    def _take(self, message: dict[str, Any]) -> None:
        method, params = message.get("method"), message.get("params") or {}
        if "id" not in message:
            if method == "notifications/cancelled" and isinstance(params, dict):
                thread = self._threads.get(params.get("requestId"))
                if thread:
                    # The database may not answer, and others wait to be heard.
                    threading.Thread(target=_stop, args=(thread,), daemon=True).start()
            return
        call_id = message["id"]
        if method == "initialize":
            self._send(
                {
                    "id": call_id,
                    "result": {
                        "protocolVersion": PROTOCOL_VERSION,
                        "capabilities": {"tools": {}},
                        "serverInfo": {"name": "tavrel", "version": "1.0.0"},
                    },
                }
            )
        elif method == "ping":
            self._send({"id": call_id, "result": {}})
        elif method == "tools/list":
            self._send({"id": call_id, "result": {"tools": self._describe_tools()}})
        elif method == "tools/call" and isinstance(params, dict):
            self._threads[call_id] = threading.Thread(target=self._call, args=(call_id, params), daemon=True)
            self._threads[call_id].start()
        elif method is not None:
            self._send({"id": call_id, "error": {"code": -32601, "message": f"Unknown method: {method}"}})

    def _describe_tools(self) -> list[dict[str, Any]]:
        try:
            sources = self._config.read().data_sources
        except ToolError:
            # Each call tells it.
            sources = ()
        marks, databases = {each.id: each.mark for each in sources}, {each.id: each.database for each in sources}
        return describe_tools(marks, databases, {each.id: clear_name(each, sources) for each in sources})

    def _call(self, call_id: Any, params: dict[str, Any]) -> None:
        arguments = params.get("arguments")
        if not isinstance(arguments, dict):
            arguments = {}
        meta = params.get("_meta")
        mark = meta.get(SERVER_MARK) if isinstance(meta, dict) else None
        name = str(params.get("name"))
        context = CallContext(
            self._config, arguments.get("data_source_id") or None, arguments.get("database") or None, mark,
            writes=name in TOOLS and TOOLS[name].writes,
        )
        try:
            text, failed = run_tool(name, arguments, context), False
            if mark and context.is_moved:
                text += f"\n{MOVED} Figures from before are of the former one: don't mix them."
        except ToolError as error:
            text, failed = str(error), True
        except Exception as error:
            # Without the values of the call: they may be the user's data.
            print(f"{name} failed:\n{''.join(traceback.format_tb(error.__traceback__))}", file=sys.stderr)
            text, failed = f"{type(error).__name__}: {error}", True
        self._threads.pop(call_id, None)
        self._send({"id": call_id, "result": {"content": [{"type": "text", "text": text}], "isError": failed}})

    def _send(self, message: dict[str, Any]) -> None:
        line = json.dumps({"jsonrpc": "2.0", **message}, ensure_ascii=False)
        # Some readers take these, too, for the end of a line.
        line = line.replace("\u2028", "\\u2028").replace("\u2029", "\\u2029")
        with self._writing:
            try:
                self._sink.write(line + "\n")
                self._sink.flush()
            except BrokenPipeError:
                os._exit(0)
