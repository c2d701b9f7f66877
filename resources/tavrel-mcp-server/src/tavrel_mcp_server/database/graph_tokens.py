"""Cuts a query of the graph's own language into tokens, which quotes and comments otherwise than SQL does."""

import re

from .sql_tokens import Token

_TOKEN = re.compile(
    r"""
    (?P<space>\s+|//[^\n\r]*|/\*[\s\S]*?(?:\*/|\Z))
  | (?P<string>"(?:[^"\\]|\\[\s\S])*"|'(?:[^'\\]|\\[\s\S])*')
  | `(?P<quoted>(?:[^`]|``)*)`
  | (?P<word>[A-Za-z_\x80-\U0010ffff][A-Za-z_0-9$\x80-\U0010ffff]*)
  | (?P<other>[\s\S])
    """,
    re.VERBOSE,
)


def graph_tokens(text: str) -> list[Token]:
    found: list[Token] = []
    for match in _TOKEN.finditer(text):
        if match["string"]:
            if "\\" in match["string"]:
                # What it stands for is not read here.
                found.append(Token("sign", "\\"))
            found.append(Token("string", match["string"][1:-1]))
        elif match["quoted"]:
            found.append(Token("word", match["quoted"].replace("``", "`")))
        elif match["word"]:
            found.append(Token("word", match["word"]))
        elif match["other"]:
            found.append(Token("sign", match["other"]))
    return found
