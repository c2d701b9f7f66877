"""The statements that may change the semantic layer: on the schema `semantic` and the ontology's graph, nothing else."""

from ..database.sql_tokens import Token, tokens
from .graph import GRAPH

SCHEMA = "semantic"
KINDS = {"table", "view", "index", "function", "column", "sequence", "type"}
# Between the verb and the name of what it works on.
MODIFIERS = {"or", "replace", "unique", "if", "not", "exists", "only", "concurrently"}


class _Reader:
    def __init__(self, found: list[Token]):
        self.found = found
        self.place = 0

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
        """A name inside the schema, with all its parts."""
        if not (self.take(SCHEMA) and self.sign(".") and self.word()):
            return False
        self.place += 1
        while self.sign("."):
            self.place += 1
        return True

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

    @property
    def at_end(self) -> bool:
        return self.place >= len(self.found)


def _graph_call(reader: _Reader) -> bool:
    """`SELECT … FROM cypher('ontology_graph', …) AS (…)` or the registration of a label."""
    if reader.take("ag_catalog"):
        reader.sign(".")
    if reader.take("create_vlabel", "create_elabel"):
        return (
            reader.sign("(") and reader.string() == GRAPH and reader.sign(",") and reader.string() is not None
            and reader.sign(")") and reader.at_end
        )
    if not (reader.sign("*") and reader.take("from")):
        return False
    if reader.take("ag_catalog"):
        reader.sign(".")
    if not (reader.take("cypher") and reader.sign("(") and reader.string() == GRAPH and reader.sign(",")):
        return False
    if reader.string() is None or not reader.sign(")") or not reader.take("as"):
        return False
    reader.word() and reader.take(reader.word() or "")
    reader.skip_brackets()
    return reader.at_end


def is_allowed(statement: str) -> bool:
    found = tokens(statement.strip().rstrip(";"))
    if Token("sign", ";") in found or Token("sign", "\\") in found:
        return False
    reader = _Reader(found)
    if reader.take("select"):
        return _graph_call(reader)
    if reader.take("create"):
        reader.skip_modifiers()
        if reader.take("index"):
            while not reader.at_end and reader.word() != "on":
                reader.place += 1
            return reader.take("on") and reader.own_name()
        if reader.take("table"):
            reader.skip_modifiers()
            named = reader.own_name()
            # Filling a new table runs a query, and a query may call anything.
            return named and reader.sign("(") and Token("word", "select") not in found
        return reader.take("view", "function") and reader.own_name()
    if reader.take("drop", "alter"):
        if not reader.take(*KINDS):
            return False
        reader.skip_modifiers()
        return reader.own_names()
    if reader.take("comment"):
        return reader.take("on") and reader.take(*KINDS) and reader.own_name()
    if reader.take("grant", "revoke"):
        while not reader.at_end and reader.word() != "on":
            reader.place += 1
        reader.take("on")
        if reader.take("schema"):
            return reader.take(SCHEMA) and reader.word() in ("to", "from")
        reader.take("table", "function")
        return reader.own_names() and reader.word() in ("to", "from")
    if reader.take("insert"):
        return reader.take("into") and reader.own_name()
    if reader.take("update"):
        return reader.own_name()
    return reader.take("delete") and reader.take("from") and reader.own_name()
