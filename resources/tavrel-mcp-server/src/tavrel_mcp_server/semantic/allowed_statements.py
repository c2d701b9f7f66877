"""The statements that may change the semantic layer: on the schema `semantic` and the ontology's graph, nothing else."""

from dataclasses import dataclass

from ..database.graph_tokens import graph_tokens
from ..database.outside_writes import called_names, names_by_dot
from ..database.sql_tokens import ESCAPING, Token, tokens
from .graph import GRAPH

SCHEMA = "semantic"
KINDS = {"table", "view", "index", "function", "sequence", "type"}
# Between the verb and the name of what it works on.
MODIFIERS = {"or", "replace", "unique", "if", "not", "exists", "only", "concurrently"}


@dataclass(frozen=True)
class Allowed:
    """What only the database can tell before an allowed statement runs."""

    # None of these may change anything by itself. A dot stands before those that may be columns.
    calls: frozenset[str] = frozenset()
    # Its rows change, so it must be a table: behind a view stand the user's own.
    changed: str | None = None
    # What stands on the dropped thing goes with it, which nothing elsewhere may.
    cascades: bool = False


def _calls(found: list[Token]) -> frozenset[str]:
    return frozenset(called_names(found) | {f".{name}" for name in names_by_dot(found)})


class _Reader:
    def __init__(self, found: list[Token]):
        self.found = found
        self.place = 0

    @property
    def rest(self) -> list[Token]:
        return self.found[self.place :]

    def calls(self) -> frozenset[str]:
        return _calls(self.rest)

    def word(self) -> str | None:
        token = self.found[self.place] if self.place < len(self.found) else None
        return token.text if token and token.kind == "word" else None

    def take(self, *words: str) -> bool:
        if self.word() in words:
            self.place += 1
            return True
        return False

    def sign(self, text: str) -> bool:
        if self.place < len(self.found) and self.found[self.place] == Token("sign", text):
            self.place += 1
            return True
        return False

    def string(self) -> str | None:
        if self.place < len(self.found) and self.found[self.place].kind == "string":
            self.place += 1
            return self.found[self.place - 1].text
        return None

    def skip_modifiers(self) -> None:
        while self.take(*MODIFIERS):
            pass

    def own_name(self) -> bool:
        """A name inside the schema. One of three parts would begin with the database's."""
        if not (self.take(SCHEMA) and self.sign(".") and self.word()):
            return False
        self.place += 1
        return not self.sign(".")

    def skip_brackets(self) -> None:
        if not self.sign("("):
            return
        depth = 1
        while depth and self.place < len(self.found):
            depth += {Token("sign", "("): 1, Token("sign", ")"): -1}.get(self.found[self.place], 0)
            self.place += 1

    def own_names(self) -> bool:
        """A list of names, functions with their argument types."""
        while True:
            if not self.own_name():
                return False
            self.skip_brackets()
            if not self.sign(","):
                return True

    def languages(self) -> set[str]:
        """What follows the word, but for a column of that name."""
        pairs = zip(self.rest, self.rest[1:])
        depth, found = 0, set()
        for token, after in pairs:
            depth += {Token("sign", "("): 1, Token("sign", ")"): -1}.get(token, 0)
            if depth == 0 and token == Token("word", "language"):
                found.add(after.text.lower())
        return found

    @property
    def at_end(self) -> bool:
        return self.place >= len(self.found)


def _graph_call(reader: _Reader) -> Allowed | None:
    """`SELECT … FROM cypher('ontology_graph', …) AS (…)` or the registration of a label."""
    if reader.take("ag_catalog"):
        reader.sign(".")
    if reader.take("create_vlabel", "create_elabel"):
        named = reader.sign("(") and reader.string() == GRAPH and reader.sign(",") and reader.string() is not None
        return Allowed() if named and reader.sign(")") and reader.at_end else None
    if not (reader.sign("*") and reader.take("from")):
        return None
    if reader.take("ag_catalog"):
        reader.sign(".")
    if not (reader.take("cypher") and reader.sign("(") and reader.string() == GRAPH and reader.sign(",")):
        return None
    query = reader.string()
    if query is None or not reader.sign(")") or not reader.take("as"):
        return None
    reader.word() and reader.take(reader.word() or "")
    reader.skip_brackets()
    # The graph's language calls the database's functions, too.
    return Allowed(frozenset(called_names(graph_tokens(query)))) if reader.at_end else None


def _reaches_out(rest: list[Token]) -> bool:
    """Ties a table of the schema to one outside, which would then change or go with it."""
    words = [token.text if token.kind == "word" else None for token in rest]
    if {"inherit", "inherits", "attach", "detach"} & set(words):
        return True
    return any(word == "references" and words[place + 1 : place + 2] != [SCHEMA] for place, word in enumerate(words))


def _changes_more(rest: list[Token]) -> bool:
    """Another change inside of the statement, as WITH allows it."""
    words = [token.text for token in rest if token.kind == "word"]
    pairs = set(zip(words, words[1:]))
    return bool({("delete", "from"), ("insert", "into"), ("merge", "into")} & pairs) or any(
        word == "update" and (not place or words[place - 1] != "do") for place, word in enumerate(words)
    )


def _create(reader: _Reader) -> Allowed | None:
    reader.skip_modifiers()
    if reader.take("index"):
        while not reader.at_end and reader.word() != "on":
            reader.place += 1
        reader.take("on")
        reader.take("only")
        return Allowed(reader.calls()) if reader.own_name() else None
    if reader.take("table"):
        reader.skip_modifiers()
        if not reader.own_name() or reader.rest[:1] != [Token("sign", "(")] or _reaches_out(reader.rest):
            return None
        # Filling a new table runs a query, and a query may call anything.
        return None if Token("word", "select") in reader.rest else Allowed(reader.calls())
    if reader.take("view"):
        return Allowed(reader.calls()) if reader.own_name() else None
    return _create_function(reader) if reader.take("function") and reader.own_name() else None


def _create_function(reader: _Reader) -> Allowed | None:
    # Defaults are worked out by whoever calls it.
    calls = reader.calls()
    reader.skip_brackets()
    words = {token.text for token in reader.rest if token.kind == "word"}
    # The database keeps such functions from changing anything, whoever calls them later, but only in its own languages.
    if not words & {"stable", "immutable"} or words & {"volatile", "definer"} or not reader.languages() <= {"sql", "plpgsql"}:
        return None
    bodies = [tokens(token.text) for token in reader.rest if token.kind == "string"]
    # It runs a text that is put together only then.
    if any(Token("word", "execute") in body for body in bodies):
        return None
    return Allowed(calls.union(*map(_calls, bodies)))


def _alter(reader: _Reader) -> Allowed | None:
    if not reader.take(*(KINDS - {"function"})):
        return None
    reader.skip_modifiers()
    if not reader.own_name() or reader.word() not in ("add", "drop", "alter", "rename") or _reaches_out(reader.rest):
        return None
    return Allowed(reader.calls(), cascades=Token("word", "cascade") in reader.rest)


def _drop(reader: _Reader) -> Allowed | None:
    kind = reader.word()
    if not reader.take(*KINDS):
        return None
    reader.skip_modifiers()
    if not reader.own_names():
        return None
    # With a type or a function would go the columns of the user's tables that use it.
    reader.take("restrict", *(["cascade"] if kind in ("table", "view") else []))
    return Allowed(cascades=True) if reader.at_end else None


def _comment(reader: _Reader) -> Allowed | None:
    if not reader.take("on"):
        return None
    if reader.take("column"):
        named = reader.take(SCHEMA) and reader.sign(".") and reader.take(reader.word() or "") and reader.sign(".") and reader.take(reader.word() or "")
    else:
        named = reader.take(*KINDS) and reader.own_name()
    if not named:
        return None
    reader.skip_brackets()
    ends = reader.take("is") and (reader.string() is not None or reader.take("null")) and reader.at_end
    return Allowed() if ends else None


def _grant(reader: _Reader) -> Allowed | None:
    while not reader.at_end and reader.word() != "on":
        reader.place += 1
    reader.take("on")
    if reader.take("schema"):
        named = reader.take(SCHEMA)
    else:
        reader.take("table", "function")
        named = reader.own_names()
    return Allowed() if named and reader.word() in ("to", "from") else None


def _change_rows(reader: _Reader) -> Allowed | None:
    start = reader.place
    if not reader.own_name():
        return None
    name = reader.found[start + 2].text.replace('"', '""')
    return None if _changes_more(reader.rest) else Allowed(reader.calls(), f'{SCHEMA}."{name}"')


def examine(statement: str) -> Allowed | None:
    """Nothing for a statement that could touch anything else."""
    found = tokens(statement.strip().rstrip(";"))
    if {Token("sign", ";"), Token("sign", "\\"), ESCAPING} & set(found):
        return None
    reader = _Reader(found)
    if reader.take("select"):
        return _graph_call(reader)
    if reader.take("create"):
        return _create(reader)
    if reader.take("alter"):
        return _alter(reader)
    if reader.take("drop"):
        return _drop(reader)
    if reader.take("comment"):
        return _comment(reader)
    if reader.take("grant", "revoke"):
        return _grant(reader)
    if reader.take("update") or (reader.take("insert") and reader.take("into")) or (reader.take("delete") and reader.take("from")):
        return _change_rows(reader)
    return None
