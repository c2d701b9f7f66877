"""Cuts a statement into its tokens, so that comments and quotes can't hide what it does."""

import re
from dataclasses import dataclass

_TOKEN = re.compile(
    r"""
    (?P<space>\s+|--[^\n]*)
  | (?P<comment>/\*)
  | (?P<dollar>\$(?P<tag>[A-Za-z_]\w*)?\$)
  | (?P<string>[eE]?'(?:[^']|'')*')
  | (?P<quoted>"(?:[^"]|"")+")
  | (?P<word>[^\W\d][\w$]*)
  | (?P<other>\d[\w.]*|[^\s])
    """,
    re.VERBOSE,
)


@dataclass(frozen=True)
class Token:
    kind: str  # word, string or sign
    text: str


def _comment_end(text: str, start: int) -> int:
    depth, place = 1, start
    while depth:
        mark = re.compile(r"/\*|\*/").search(text, place)
        if mark is None:
            return len(text)
        depth += 1 if mark[0] == "/*" else -1
        place = mark.end()
    return place


def tokens(text: str) -> list[Token]:
    """Words in lower case, quoted names as they stand; strings without their quotes."""
    found: list[Token] = []
    place = 0
    while place < len(text):
        match = _TOKEN.match(text, place)
        assert match is not None
        place = match.end()
        if match["comment"]:
            place = _comment_end(text, place)
        elif match["dollar"]:
            end = text.find(match["dollar"], place)
            end = len(text) if end < 0 else end
            found.append(Token("string", text[place:end]))
            place = end + len(match["dollar"])
        elif match["string"]:
            if match["string"][0] in "eE" and "\\" in match["string"]:
                # A backslash may hide the end of such a string from this reader.
                found.append(Token("sign", "\\"))
            found.append(Token("string", match["string"].lstrip("eE")[1:-1].replace("''", "'")))
        elif match["quoted"]:
            found.append(Token("word", match["quoted"][1:-1].replace('""', '"')))
        elif match["word"]:
            found.append(Token("word", match["word"].lower()))
        elif match["other"]:
            found.append(Token("sign", match["other"]))
    return found
