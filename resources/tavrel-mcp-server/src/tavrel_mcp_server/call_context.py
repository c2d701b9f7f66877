"""What one tool call works on: its data source, its database, and the server's folder."""

import os
from dataclasses import dataclass, replace
from functools import cached_property
from math import inf
from pathlib import Path

from .config_file import Config, ConfigFile, DataSource
from .tool_registry import ToolError

TEST_SOURCE_ID = "test"
NOT_BOUND = "数据源未配置：请用消息输入框下方的数据源按钮选择一个；还没有数据源时，先在左侧栏「数据源」页面添加。"

MOVED = "The data source was changed during this turn, and leads to another database now."
NOT_WRITTEN = f"{MOVED} Nothing was written there. Tell the user: the next message works on the new one."


@dataclass(frozen=True)
class CallContext:
    config: ConfigFile
    data_source_id: str | None
    database_argument: str | None
    # That of the data source as the caller knows it.
    expected_mark: str | None = None
    writes: bool = False
    # Who only looks how a database is needn't wait as long as for data.
    most_seconds: float = inf

    @cached_property
    def settings(self) -> Config:
        """The same to the end of the call: a data source may be changed meanwhile, and lead elsewhere."""
        return self.config.read()

    @property
    def query_seconds(self) -> float:
        return min(self.settings.query_timeout, self.most_seconds)

    @property
    def is_moved(self) -> bool:
        marks = [source.mark for source in self.settings.data_sources if source.id == self.data_source_id]
        return bool(marks) and self.expected_mark not in (None, *marks)

    @property
    def folder(self) -> Path:
        return self.config.folder

    def data_source(self) -> DataSource:
        """The call's data source, with the database that it asks for."""
        sources = self.settings.data_sources
        found = next((source for source in sources if source.id == self.data_source_id), None)
        if found is None and not self.data_source_id and [source.id for source in sources] == [TEST_SOURCE_ID]:
            found = sources[0]
        if found is None:
            # A model may have put a name there.
            unknown = f"（没有 ID 为 {self.data_source_id} 的数据源：省略 data_source_id 就使用会话绑定的数据源，其他数据源的 ID 见 list_instances。）"
            raise ToolError(NOT_BOUND + (unknown if self.data_source_id else ""))
        if self.writes and self.is_moved:
            raise ToolError(NOT_WRITTEN)
        return replace(found, database=self.database_argument or os.environ.get("TAVREL_DATABASE") or found.database)
