"""Functions whose effect no transaction holds back: a reading call must not reach them."""

import re

from ..tool_registry import ToolError
from .graph_tokens import graph_tokens
from .sql_tokens import ESCAPING, Token, tokens

_NAMES = re.compile(
    r"""
    lo_export | dblink.* | pg_file_(?:write|unlink|rename|sync)
  | pg_reload_conf | pg_rotate_logfile.* | pg_promote | pg_(?:start|stop)_backup | pg_backup_(?:start|stop)
  | pg_(?!stat_get_).*_reset.* | pg_switch_(?:wal|xlog) | pg_create_restore_point | pg_wal_replay_(?:pause|resume)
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


def runs_text(name: str) -> bool:
    """Whether the function runs a text as SQL: it may count as one that changes nothing, and yet call others that do."""
    return bool(_RUNNERS.fullmatch(name) or _QUERY_READERS.fullmatch(name))


# They read on the machine of the database, which may be the user's own.
_FILE_READERS = re.compile(r"pg_read_(?:binary_)?file(?:_old)? | pg_file_read | lo_import", re.VERBOSE)


# By a dot, these mean tables and columns: `logs.http`, `reports.crosstab_sales`, `staging.dblink_orders`.
_NAMES_OF_DATA = re.compile(r"http | invoke | crosstab_.* | dblink_(?!(?:connect|connect_u|exec)$).*", re.VERBOSE)


def called_names(found: list[Token]) -> set[str]:
    """What stands before a bracket: functions, and some words of the language."""
    return {token.text for token, after in zip(found, found[1:]) if token.kind == "word" and after == Token("sign", "(")}


def names_by_dot(found: list[Token]) -> set[str]:
    """Columns, tables, and functions: `(5).f` is f(5), and so is `x.f` where x is 5."""
    ends = [*found[2:], Token("sign", "")]
    names = {
        name.text
        for dot, name, after in zip(found, found[1:], ends)
        if dot == Token("sign", ".") and name.kind == "word" and after != Token("sign", "(")
    }
    # Only a value of this type can be given to `http`.
    makes_request = Token("word", "http_request") in found
    return {name for name in names if not _NAMES_OF_DATA.fullmatch(name) or (name == "http" and makes_request)}


_WHOLE_VALUES = re.compile(
    r"""(?:
        [0,\[\]-]         # numbers, and lists of them
      | '(?!')            # a text; two that follow each other are one
      | w:= | w=> | ::w   # the name before a value, and the type behind it
    )*""",
    re.VERBOSE,
)


def _shape(token: Token) -> str:
    """One letter for each kind of value, for the pattern above."""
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


def _refuse_calls(found: list[Token]) -> None:
    for name in sorted(called_names(found)):
        if _NAMES.fullmatch(name):
            raise ToolError(f"{name} changes something that outlives the query; this connection is read-only.")
        if _RUNNERS.fullmatch(name):
            raise ToolError(f"{name} runs a text as SQL; run that query itself.")
    for place, (token, after) in enumerate(zip(found, found[1:])):
        if token.kind == "word" and after == Token("sign", "("):
            _refuse_texts(token.text, found, place + 2)


def _refuse_calls_by_dot(found: list[Token]) -> None:
    for name in sorted(names_by_dot(found)):
        if any(names.fullmatch(name) for names in (_NAMES, _RUNNERS, _QUERY_READERS, _FILE_READERS)):
            raise ToolError(f"{name} can't be called by a dot here; this connection is read-only. Write a column of that name without its table.")


def _refuse_texts(name: str, found: list[Token], start: int) -> None:
    """What some functions may do depends on the texts that they are given."""
    if _FILE_READERS.fullmatch(name):
        [path, *_] = _written_texts(found, start) or [".."]
        if re.match(r"[/\\]|\w:", path) or ".." in path:
            raise ToolError(f"{name} reads only below the data folder here; give it such a path as a whole text.")
    if _QUERY_READERS.fullmatch(name):
        texts = _written_texts(found, start)
        if texts is None:
            raise ToolError(f"{name} runs a text as SQL; give it nothing but whole texts and numbers.")
        if any("set_config" in called_names(part) for part in (found, *map(tokens, texts))):
            raise ToolError(f"set_config could change how {name} reads its text; leave it out.")
        for text in texts:
            refuse_outside_writes(text)


def refuse_outside_writes(query: str) -> None:
    found = tokens(query)
    if any(token == ESCAPING and after.kind == "word" for token, after in zip(found, found[1:])):
        raise ToolError('Names in codes, U&"…", can\'t be read here; write them as they are.')
    _refuse_calls(found)
    _refuse_calls_by_dot(found)
    if "cypher" in called_names(found):
        if ESCAPING in found or Token("sign", "\\") in found:
            raise ToolError("Write the graph's query between $$, without codes.")
        # It calls functions, too.
        for token in found:
            if token.kind == "string":
                _refuse_calls(graph_tokens(token.text))
