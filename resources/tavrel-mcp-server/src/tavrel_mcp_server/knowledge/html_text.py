"""Makes plain text with headings and tables of a web page."""

import re
from html.parser import HTMLParser

# Some frameworks put whole pages into a form: only its controls are no text.
CONTROLS = {"button", "select", "textarea"}
SKIPPED = {"script", "style", "noscript", "template", "svg", "nav", "header", "footer", "aside", "iframe"} | CONTROLS
HEADINGS = {f"h{level}" for level in range(1, 7)}
BLOCKS = {"p", "div", "section", "article", "li", "ul", "ol", "table", "tr", "blockquote", "br", "dt", "dd", "main"}
BLOCKS |= {"hr", "figure", "figcaption", "caption", "address", "fieldset", "legend", "details", "summary", "center"}
BLOCKS |= {"dl", "form", "menu", "dir", "hgroup", "search", "dialog"}
# No longer true. Read on, an old price would join the new one.
STRUCK = {"del", "s", "strike"}
# More only stands in pages that are made to take long.
MOST_MERGED, MOST_COLUMNS, MOST_ADDED = 100, 1000, 100_000
# Longer ones are chapters of a page that a table lays out.
LONGEST_CELL = 500
UNSEEN = re.compile(r"<!--|<!|<(script|style)\b", re.IGNORECASE)
# It would read as a part of the one before it: 10⁶ as 106, and the note ¹ at 2023 as 20231.
RAISED_FIGURE = re.compile(r"\A(\s*)([-−+]?\d)")


class _Columns:
    """Knows which places of a table are taken by cells above and before them."""

    def __init__(self) -> None:
        self._row = self._column = self._added = 0
        # Of each column, the last row that a cell reaches.
        self._taken: list[int] = []

    def begin_row(self, rows: int) -> None:
        self._row += rows
        self._column = 0

    def begin_cell(self, attributes: dict[str, str | None]) -> str:
        marks = " | "
        taken = self._taken
        while self._column < len(taken) and taken[self._column] >= self._row and self._added < MOST_ADDED:
            marks += " | "
            self._column += 1
            self._added += 1
        columns, rows = (_read_span(attributes.get(name)) for name in ("colspan", "rowspan"))
        if self._column + columns < MOST_COLUMNS:
            taken[self._column : self._column + columns] = [self._row + rows - 1] * columns
        self._column += 1
        return marks


def _read_span(text: str | None) -> int:
    return min(int(text), MOST_MERGED) or 1 if text and re.fullmatch("[0-9]{1,9}", text) else 1


class _Text(HTMLParser):
    def __init__(self) -> None:
        super().__init__()
        self.title = ""
        self.parts: list[str] = []
        self._skipped: list[str] = []
        self._in_title = False
        self._in_heading = False
        self._in_code = False
        self._is_raised = False
        self._columns = _Columns()
        # Where the text of the cell begins that is being read.
        self._cell: int | None = None

    def _end_cell(self) -> None:
        """Wikis and office programs put paragraphs into the cells, which would tear the row apart."""
        if self._cell is not None:
            text = "".join(self.parts[self._cell :])
            if len(text) <= LONGEST_CELL and not re.search("\n(#|```)", text):
                self.parts[self._cell :] = [" ".join(text.split())]
        self._cell = None

    def _is_kept(self) -> bool:
        """The heading of an article often stands in a header, beside what is no part of it."""
        return not self._skipped or (self._in_heading and set(self._skipped) == {"header"})

    def handle_starttag(self, tag, attributes):
        if tag in SKIPPED:
            # The end of the first one ends all within it.
            if tag not in self._skipped:
                self._skipped.append(tag)
        elif tag == "title":
            # Icons have titles too.
            self._in_title = not self._skipped
        elif tag == "sup":
            self._is_raised = True
        elif tag in HEADINGS:
            self._in_heading = True
            if self._is_kept():
                self.parts.append("\n\n" + "#" * int(tag[1]) + " ")
        elif not self._is_kept():
            return
        elif tag in STRUCK:
            self.parts.append("~~")
        elif tag == "pre":
            self._in_code = True
            self.parts.append("\n\n```\n")
        elif self._in_code:
            if tag == "br":
                self.parts.append("\n")
        elif tag in ("td", "th"):
            self._end_cell()
            self.parts.append(self._columns.begin_cell(dict(attributes)))
            self._cell = len(self.parts)
        elif tag in BLOCKS:
            if tag == "table":
                self._cell = None
            if tag in ("table", "tr"):
                self._end_cell()
                self._columns.begin_row(MOST_MERGED if tag == "table" else 1)
            self.parts.append("\n- " if tag == "li" else "\n" if tag in ("br", "tr") else "\n\n")

    def handle_endtag(self, tag):
        if tag in SKIPPED:
            if tag in self._skipped:
                del self._skipped[self._skipped.index(tag) :]
        elif tag == "title":
            self._in_title = False
        elif tag == "sup":
            self._is_raised = False
        elif tag in HEADINGS:
            if self._is_kept():
                self.parts.append("\n\n")
            self._in_heading = False
        elif not self._is_kept():
            return
        elif tag in STRUCK:
            self.parts.append("~~")
        elif tag in ("td", "th"):
            self._end_cell()
        elif tag == "pre":
            self._in_code = False
            self.parts.append("\n```\n\n")
        elif tag in BLOCKS and tag != "br":
            if tag in ("table", "tr"):
                self._end_cell()
            self.parts.append("\n")

    def handle_data(self, text):
        if self._in_title:
            self.title += text
        elif self._is_kept():
            if self._is_raised:
                text = RAISED_FIGURE.sub(r"\1^\2", text)
            self.parts.append(text if self._in_code else re.sub(r"\s+", " ", text))


def _drop_unseen(html: str) -> str:
    """Without comments and scripts. What is never closed reaches to the end: the parser would look for each one's end anew."""
    seen = []
    at = 0
    while start := UNSEEN.search(html, at):
        seen.append(html[at : start.start()])
        name = start[1]
        end_mark = rf"</{name}\s*>" if name else "-->" if start[0] == "<!--" else ">"
        end = re.compile(end_mark, re.IGNORECASE).search(html, start.end())
        if not end:
            return "".join(seen)
        at = end.end()
    rest = html[at:]
    tail = rest.rfind(">") + 1
    return "".join([*seen, rest[:tail], rest[tail:].replace("<", "&lt;")])


def html_to_text(html: str) -> tuple[str, str]:
    """The page's title and its text. Takes no longer for a page that is made to."""
    reader = _Text()
    reader.feed(_drop_unseen(html))
    reader.close()
    text = "\n".join(line.rstrip(" \t") for line in "".join(reader.parts).split("\n"))
    return " ".join(reader.title.split()), re.sub(r"\n{3,}", "\n\n", text).strip()
