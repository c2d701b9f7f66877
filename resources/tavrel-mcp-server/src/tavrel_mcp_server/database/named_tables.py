"""The tables that a caller means by a name."""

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
