"""Cuts a statement into its tokens, so that comments and quotes can't hide what it does."""

import re
from dataclasses import dataclass

# Exactly as the database cuts them: where the two differ, a comment or string seen here alone would hide something.
_TOKEN = re.compile(
    r"""
    (?P<space>[ \t\n\r\f\v]+|--[^\n\r]*)
  | (?P<comment>/\*)
  | (?P<dollar>\$(?P<tag>[A-Za-z_\x80-\U0010ffff][A-Za-z_0-9\x80-\U0010ffff]*)?\$)
  | (?P<string>[eE]'(?:[^'\\]|\\[\s\S]|'(?:\s|--[^\n\r]*[\n\r])*')*'|'(?:[^']|'')*')
  | (?P<escaping>[uU]&(?=['"]))
  | (?P<quoted>"(?:[^"]|"")+")
  | (?P<word>[A-Za-z_\x80-\U0010ffff][A-Za-z_0-9$\x80-\U0010ffff]*)
  | (?P<other>[0-9][0-9.]*(?:[eE][+-]?[0-9]+)?|[\s\S])
    """,
    re.VERBOSE,
)


@dataclass(frozen=True)
class Token:
    kind: str  # word, string or sign
    text: str


# In front of a name or string that is written in codes, which this reader leaves as they are.
ESCAPING = Token("sign", "u&")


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
                # What it stands for is not read here.
                found.append(Token("sign", "\\"))
            found.append(Token("string", match["string"].lstrip("eE")[1:-1].replace("''", "'")))
        elif match["escaping"]:
            found.append(ESCAPING)
        elif match["quoted"]:
            found.append(Token("word", match["quoted"][1:-1].replace('""', '"')))
        elif match["word"]:
            found.append(Token("word", match["word"].lower()))
        elif match["other"]:
            found.append(Token("sign", match["other"]))
    return found
