"""Functions whose effect no transaction holds back: a reading call must not reach them."""

import re

from ..tool_registry import ToolError
from .sql_tokens import ESCAPING, Token, tokens

_NAMES = re.compile(
    r"""
    lo_export | dblink.* | pg_file_(?:write|unlink|rename|sync)
  | pg_reload_conf | pg_rotate_logfile.* | pg_promote | pg_(?:start|stop)_backup | pg_backup_(?:start|stop)
  | pg_stat_reset.* | pg_stat_statements_reset | pg_switch_(?:wal|xlog) | pg_create_restore_point | pg_wal_replay_(?:pause|resume)
  | pg_(?:create|copy|drop)_.*replication_slot | pg_replication_(?:slot_advance|origin_.*) | pg_logical_emit_message
  | pg_logical_slot_get_.*changes | pg_(?:terminate|cancel)_backend
  | heap_force_(?:kill|freeze) | http | http_(?:get|post|put|patch|delete|head)
    """,
    re.VERBOSE,
)

# They run a text as SQL, which may be put together only while they do.
_RUNNERS = re.compile(
    r"query_to_xml(?:schema|_and_xmlschema)? | ts_stat | ts_rewrite | crosstab.* | connectby | xpath_table | query_export_to_s3"
    r"| pg_background_launch.* | run_command_on_.* | master_run_on_worker",
    re.VERBOSE,
)


def called_names(found: list[Token]) -> set[str]:
    """What stands before a bracket: functions, and some words of the language."""
    return {token.text for token, after in zip(found, found[1:]) if token.kind == "word" and after == Token("sign", "(")}


def refuse_outside_writes(query: str) -> None:
    found = tokens(query)
    if any(token == ESCAPING and after.kind == "word" for token, after in zip(found, found[1:])):
        raise ToolError('Names in codes, U&"…", can\'t be read here; write them as they are.')
    names = called_names(found)
    if "cypher" in names:
        if ESCAPING in found or Token("sign", "\\") in found:
            raise ToolError("Write the graph's query between $$, without codes.")
        # It calls functions, too, and quotes names in its own way.
        for token in found:
            if token.kind == "string" and "(" in token.text:
                names |= called_names(tokens(token.text.replace("`", "")))
    for name in sorted(names):
        if _NAMES.fullmatch(name):
            raise ToolError(f"{name} changes something that outlives the query; this connection is read-only.")
        if _RUNNERS.fullmatch(name):
            raise ToolError(f"{name} runs a text as SQL; run that query itself.")
