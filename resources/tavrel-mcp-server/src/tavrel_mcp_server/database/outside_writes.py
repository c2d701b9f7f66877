"""Functions whose effect no transaction holds back: a reading call must not reach them."""

import re

from ..tool_registry import ToolError
from .sql_tokens import ESCAPING, Token, tokens

_NAMES = re.compile(
    r"""
    lo_export | dblink.* | pg_file_(?:write|unlink|rename|sync)
  | pg_reload_conf | pg_rotate_logfile.* | pg_promote | pg_(?:start|stop)_backup | pg_backup_(?:start|stop)
  | pg_.*_reset.* | pg_switch_(?:wal|xlog) | pg_create_restore_point | pg_wal_replay_(?:pause|resume)
  | pg_(?:create|copy|drop)_.*replication_slot | pg_replication_(?:slot_advance|origin_.*) | pg_logical_emit_message
  | pg_logical_slot_get_.*changes | pg_(?:terminate|cancel)_backend
  | heap_force_(?:kill|freeze) | pg_truncate_visibility_map | squeeze_table
  | http | http_(?:get|post|put|patch|delete|head) | invoke | blob_put | fopen | fremove | frename | fcopy
    # Behind a pooler, the next query has the same session. Locks of a transaction end with it.
  | pg_(?:try_)?advisory_(?:un)?lock.*
    """,
    re.VERBOSE,
)

# They run a text as SQL, which may be put together only while they do.
_RUNNERS = re.compile(
    r"query_to_xml(?:schema|_and_xmlschema)? | ts_stat | ts_rewrite | connectby | xpath_table | query_export_to_s3"
    r"| pg_background_launch.* | run_command_on_.* | master_run_on_worker",
    re.VERBOSE,
)

# Nothing else gives what they do, so that they may run a text which stands there whole.
_QUERY_READERS = re.compile(r"crosstab.* | _?pgr_.*", re.VERBOSE)


def called_names(found: list[Token]) -> set[str]:
    """What stands before a bracket: functions, and some words of the language."""
    return {token.text for token, after in zip(found, found[1:]) if token.kind == "word" and after == Token("sign", "(")}


# A name may stand before its value, and a type behind it. Two texts that follow each other are one.
_WHOLE_VALUES = re.compile(r"(?:w(?::=|=>)|::w|'(?!')|[0,\[\]-])*")


def _shape(token: Token) -> str:
    if token.kind == "string":
        return "'"
    if token.kind == "word":
        return "0" if token.text in ("array", "true", "false", "null") else "w"
    return "0" if token.text[0].isdigit() else token.text


def _written_texts(found: list[Token], start: int) -> list[str] | None:
    """The texts up to the next closing bracket; nothing where one may be put together only while the query runs."""
    end = next((place for place in range(start, len(found)) if found[place] == Token("sign", ")")), len(found))
    given = found[start:end]
    if not _WHOLE_VALUES.fullmatch("".join(map(_shape, given))):
        return None
    return [token.text for token in given if token.kind == "string"]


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
    for place, (token, after) in enumerate(zip(found, found[1:])):
        if token.kind == "word" and after == Token("sign", "(") and _QUERY_READERS.fullmatch(token.text):
            texts = _written_texts(found, place + 2)
            if texts is None:
                raise ToolError(f"{token.text} runs a text as SQL; give it nothing but whole texts and numbers.")
            for text in texts:
                refuse_outside_writes(text)
