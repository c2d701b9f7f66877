"""Starts the server on standard input and output."""

import io
import os
import signal
import sys

from .config_file import ConfigFile
from .diagnostics import activity_tools, calculation_tools, table_tools  # noqa: F401
from .database import sql_tools  # noqa: F401
from .database.part_files import remove_left_parts
from .knowledge import knowledge_tools  # noqa: F401
from .monitoring import monitoring_tools  # noqa: F401
from .semantic import graph_read_tools, graph_statement_tool, graph_write_tools, model_edit_tool, model_sync_tool, profile_tools  # noqa: F401
from .stdio_server import StdioServer


def main() -> None:
    source = io.TextIOWrapper(sys.stdin.buffer, encoding="utf-8", errors="replace", newline="\n")
    sink = io.TextIOWrapper(sys.stdout.buffer, encoding="utf-8", errors="replace", newline="\n")
    # What a library prints must not stand among the messages.
    sys.stdout = sys.stderr
    config = ConfigFile(os.environ.get("TAVREL_CONFIG_FILE"))
    remove_left_parts(config.folder)
    server = StdioServer(config, source, sink)

    def end(*_: object) -> None:
        server.cancel_calls()
        os._exit(0)

    signal.signal(signal.SIGTERM, end)
    server.serve()
    end()


if __name__ == "__main__":
    main()
