"""Splits a document into passages along its headings."""

import re
from collections.abc import Iterable
from dataclasses import dataclass

LARGEST_PASSAGE = 1500
# Who writes Chinese often leaves out the blank; "#华东 #日报" are tags.
_HEADING = re.compile(r"^(#{1,6}(?=\s)|#{2,6}(?=[\u4e00-\u9fff]))\s*(.+?)\s*(?:(?<![A-Za-z#])#+)?$")
# "```SELECT 1```" in one line begins no block.
_FENCE = re.compile(r"\s*(`{3,}(?=[^`]*$)|~{3,})")
# The dot of 12.50 ends none.
_SENTENCE_END = re.compile(r"[。！？；]|[.!?;](?=\s)")
# The blank of 12 500 ends none either.
_WORD_END = re.compile(r"[\t，、]|(?<!\d) | (?=\D)")
_TABLE_HEAD = re.compile(r"[ \t]*\|.*\n[ \t]*\|[-:| \t]+\n")


@dataclass(frozen=True)
class Passage:
    heading_path: str
    content: str


def _pieces(text: str) -> list[str]:
    """Whole paragraphs together while they fit; a longer one is cut at a line, a sentence, a word or at last anywhere."""
    pieces: list[str] = []
    current = ""
    for paragraph in re.split(r"\n\s*\n", text):
        paragraph = paragraph.strip("\n")
        if not paragraph.strip():
            continue
        if current and len(current) + len(paragraph) + 2 > LARGEST_PASSAGE:
            pieces.append(current)
            current = ""
        head = _TABLE_HEAD.match(paragraph)
        # As with the column names of a CSV text.
        names = head[0] if head and head.end() <= LARGEST_PASSAGE // 3 else ""
        while len(paragraph) > LARGEST_PASSAGE:
            window = paragraph[:LARGEST_PASSAGE]
            line = window.rfind("\n")
            sentence, word = (max((end.end() for end in ends.finditer(window)), default=0) for ends in (_SENTENCE_END, _WORD_END))
            # A sentence may end within a row, which is only cut if it is too long itself.
            # Chinese goes on without blanks, but half a figure would be another one.
            figure = len(window.rstrip("0123456789.,"))
            places = (line if names else max(line, sentence), sentence, word, figure, LARGEST_PASSAGE)
            cut = next(place for place in places if place > LARGEST_PASSAGE // 3)
            pieces.append(paragraph[:cut].strip("\n"))
            rest = paragraph[cut:].lstrip("\n")
            paragraph = rest and names + rest
        if paragraph:
            current = f"{current}\n\n{paragraph}" if current else paragraph
    return pieces + [current] if current else pieces


def join_passages(passages: Iterable[str]) -> str:
    """The signs of a text, wherever it was cut: each version of the app may have its own places for that."""
    heads: set[str] = set()
    signs = []
    for passage in passages:
        head = _TABLE_HEAD.match(passage)
        if head and head[0] in heads:
            passage = passage[head.end() :]
        elif head:
            heads.add(head[0])
        signs.append(re.sub(r"\s+", "", passage))
    return "".join(signs)


def _records(table: str) -> list[str]:
    """The records of a CSV text: a quoted value may hold lines. A stray quote doesn't join all that follow it."""
    records: list[str] = []
    for line in re.split(r"\r\n?|\n", table.strip()):
        if records and not line.strip():
            continue
        if records and _HEADING.match(line):
            # It stands within a value, and is no heading of the records behind it.
            line = " " + line
        if records and records[-1].count('"') % 2 and len(records[-1]) + len(line) < LARGEST_PASSAGE // 3:
            records[-1] += "\n" + line
        else:
            records.append(line)
    return records


def repeat_column_names(table: str) -> str:
    """Parts a CSV text into paragraphs that begin with its first line: a passage says nothing without the names of its columns."""
    # Excel reads there what stands between the values.
    names, *records = _records(re.sub(r"\Asep=.[\r\n]+", "", table))
    if len(names) > LARGEST_PASSAGE // 3:
        return table
    paragraphs = [names]
    for record in records:
        if len(paragraphs[-1]) + len(record) + 1 > LARGEST_PASSAGE:
            paragraphs.append(names)
        paragraphs[-1] += "\n" + record
    return "\n\n".join(paragraphs)


def split_document(text: str) -> list[Passage]:
    headings: list[tuple[int, str]] = []
    passages: list[Passage] = []
    lines: list[str] = []
    code_mark = ""

    def finish(next_level: int = 0) -> None:
        path = " > ".join(title for _, title in headings)
        pieces = _pieces("\n".join(lines))
        if not pieces and headings and next_level <= headings[-1][0]:
            # Nothing stands below it that would name it.
            pieces = [headings[-1][1]]
        passages.extend(Passage(path, piece) for piece in pieces)
        lines.clear()

    for line in re.split(r"\r\n?|\n", text):
        heading = None if code_mark else _HEADING.match(line)
        if code_mark and re.fullmatch(rf"\s*{code_mark}+\s*", line):
            code_mark = ""
        elif not code_mark and (fence := _FENCE.match(line)):
            code_mark = fence[1]
        if heading is None:
            lines.append(line)
            continue
        level = len(heading[1])
        finish(level)
        while headings and headings[-1][0] >= level:
            headings.pop()
        headings.append((level, heading[2]))
    finish()
    return passages
