"""The tools by name, each with its description and the arguments it takes."""

import inspect
import json
import re
from dataclasses import dataclass
from typing import Any, Callable


class ToolError(Exception):
    """A failure whose text is written for the caller."""


@dataclass(frozen=True)
class Tool:
    name: str
    description: str
    arguments: dict[str, Any]
    required: tuple[str, ...]
    writes: bool
    run: Callable[..., Any]


TOOLS: dict[str, Tool] = {}

# Every tool takes these; the engine fills in the data source of the session.
COMMON_ARGUMENTS = {
    "data_source_id": {"type": "string", "description": "数据源 ID，省略时使用会话绑定的数据源"},
    "database": {"type": "string", "description": "目标数据库，省略时使用数据源的默认数据库"},
}

# In `_meta`, of tools: the marks of the data sources by their ids; of a call: that of its own.
SERVER_MARK = "lumet/server"
# Likewise the databases that are asked where a call names none.
USUAL_DATABASE = "lumet/database"
# And what the user calls the data sources.
SOURCE_NAME = "lumet/source"

# Marks a tool that changes something.
WRITES = True

TEXT = {"type": "string"}
NUMBER = {"type": "number"}
INTEGER = {"type": "integer"}
FLAG = {"type": "boolean"}
TEXTS = {"type": "array", "items": {"type": "string"}}
RECORDS = {"type": "array", "items": {"type": "object"}}
# What an id stands for: by that, the user agrees to what an agent is about to do. The app's pages ask by themselves.
NAME_OF_IT = {**TEXT, "description": "它的名称，用户据此决定是否允许"}


def tool(description: str, writes: bool = False, /, **arguments: Any):
    """Registers a function under its own name; parameters without a default are required."""

    def register(function: Callable[..., Any]) -> Callable[..., Any]:
        parameters = inspect.signature(function).parameters
        required = tuple(
            name
            for name, parameter in parameters.items()
            if name in arguments and parameter.default is inspect.Parameter.empty
        )
        TOOLS[function.__name__] = Tool(function.__name__, description, arguments, required, writes, function)
        return function

    return register


def describe_tools(marks: dict[str, str], databases: dict[str, str], names: dict[str, str]) -> list[dict[str, Any]]:
    return [
        {
            "name": tool.name,
            "description": tool.description,
            "inputSchema": {
                "type": "object",
                "properties": {**tool.arguments, **COMMON_ARGUMENTS},
                "required": [name for name, kind in tool.arguments.items() if name in tool.required or kind is NAME_OF_IT],
            },
            # Agents ask their user before they write.
            "annotations": {"readOnlyHint": not tool.writes},
            # What they agreed to for one database is asked again for the next. The knowledge base is in none.
            "_meta": {SERVER_MARK: marks, USUAL_DATABASE: databases, SOURCE_NAME: {} if tool.name.startswith("kb_") else names},
        }
        for tool in TOOLS.values()
    ]


_TYPES = {"array": list, "boolean": bool, "integer": int, "number": (int, float)}


def _read_text(name: str, kind: dict[str, Any], value: Any) -> Any:
    """Some models write all values as texts, of which "false" would be true, and "ab" a list of two."""
    expected = kind.get("type")
    if not isinstance(value, str) or expected not in _TYPES:
        return value
    try:
        read = json.loads(value.lower() if expected == "boolean" else value)
    except ValueError:
        read = value
    if isinstance(read, _TYPES[expected]) and isinstance(read, bool) == (expected == "boolean"):
        return read
    if kind.get("items") == TEXT and not re.search(r"[,;，；、\n]", value):
        return [value]
    raise ToolError(f"{name} must be of the type {expected}, not a text. Nothing was done.")


def run_tool(name: str, arguments: dict[str, Any], context: Any) -> str:
    """Runs a tool and gives its answer as text; raises ToolError for what the caller did wrong."""
    found = TOOLS.get(name)
    if found is None:
        raise ToolError(f"Unknown tool: {name}")
    # A text may be meant to be empty.
    given = {
        key: _read_text(key, found.arguments[key], value)
        for key, value in arguments.items()
        if key in found.arguments and value is not None and (value != "" or found.arguments[key].get("type") not in _TYPES)
    }
    missing = [key for key in found.required if key not in given]
    if missing:
        raise ToolError(f"{name} needs {', '.join(missing)}")
    answer = found.run(context, **given)
    return answer if isinstance(answer, str) else json.dumps(answer, ensure_ascii=False, allow_nan=False)
