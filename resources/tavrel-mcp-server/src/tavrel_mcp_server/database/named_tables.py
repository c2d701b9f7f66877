"""The tables that a caller means by a name."""

from ..call_context import CallContext
from ..tool_registry import ToolError
from .reading import read_rows
from .sql_tokens import tokens

# With their partitions, which hold the rows. `$1` and `$2` are the spellings of the name.
NAMED = """
named AS (SELECT c.oid AS id FROM pg_class c JOIN pg_namespace n ON n.oid = c.relnamespace
  WHERE n.nspname || '.' || c.relname IN ($1, $2) OR c.relname IN ($1, $2)
  UNION SELECT inhrelid FROM pg_inherits JOIN named ON inhparent = id)
"""


def spellings(table_name: str) -> tuple[str, str]:
    """As it is called, and as SQL writes it: quoted, or in capitals that mean nothing."""
    return table_name, "".join(token.text for token in tokens(table_name))


def require_table(context: CallContext, table_name: str) -> tuple[str, str]:
    """Its spellings. An empty answer on one that was renamed would pass for a healthy table."""
    names = spellings(table_name)
    if table_name and not read_rows(context, f"WITH RECURSIVE {NAMED} SELECT id::int8 FROM named LIMIT 1", names):
        raise ToolError(f"Table {table_name} does not exist; list_tables shows what there is.")
    return names
