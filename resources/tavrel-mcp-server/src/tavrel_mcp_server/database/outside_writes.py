"""Functions whose effect no transaction holds back: a reading call must not reach them."""

import re

from ..tool_registry import ToolError
from .sql_tokens import Token, tokens

_NAMES = re.compile(
    r"""
    lo_export | dblink.* | pg_file_(?:write|unlink|rename|sync)
  | pg_reload_conf | pg_rotate_logfile.* | pg_promote | pg_(?:start|stop)_backup | pg_backup_(?:start|stop)
  | pg_stat_reset.* | pg_stat_statements_reset | pg_switch_(?:wal|xlog) | pg_create_restore_point | pg_wal_replay_(?:pause|resume)
  | pg_(?:create|copy|drop)_.*replication_slot | pg_replication_(?:slot_advance|origin_.*) | pg_logical_emit_message
  | pg_logical_slot_get_.*changes | pg_(?:terminate|cancel)_backend
    """,
    re.VERBOSE,
)


def called_names(found: list[Token]) -> set[str]:
    """What stands before a bracket: functions, and some words of the language."""
    return {token.text for token, after in zip(found, found[1:]) if token.kind == "word" and after == Token("sign", "(")}


def refuse_outside_writes(query: str) -> None:
    found = tokens(query)
    names = called_names(found)
    # Some functions run the text that they are given.
    for token in found:
        if token.kind == "string" and "(" in token.text:
            names |= called_names(tokens(token.text))
    refused = next((name for name in sorted(names) if _NAMES.fullmatch(name)), None)
    if refused:
        raise ToolError(f"{refused} changes something that outlives the query; this connection is read-only.")
