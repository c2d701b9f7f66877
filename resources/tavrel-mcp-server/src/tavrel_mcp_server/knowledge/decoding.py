"""Reads texts in whatever encoding they have: as declared, else in UTF-8, else as older Chinese programs write."""

import codecs
import re

_MARKS = {codecs.BOM_UTF16_LE: "utf-16", codecs.BOM_UTF16_BE: "utf-16"}
_META = re.compile(rb"<meta[^>]*\bcharset\s*=\s*[\"']?([\w-]+)", re.IGNORECASE)


def decode(content: bytes, charset: str | None = None) -> str | None:
    """Nothing for what is no text."""
    meta = _META.search(content[:2048])
    names = [_MARKS.get(content[:2]), charset, "utf-8-sig", meta and meta[1].decode("ascii", "replace"), "gb18030"]
    for name in filter(None, names):
        try:
            text = content.decode("utf-8-sig" if name.lower() in ("utf-8", "utf8") else name)
        except (LookupError, UnicodeDecodeError):
            continue
        return None if "\0" in text else text
    return None
