"""Reads texts in whatever encoding they have: as declared, else in UTF-8, else as older programs write."""

import codecs
import re

_MARKS = {codecs.BOM_UTF16_LE: "utf-16", codecs.BOM_UTF16_BE: "utf-16"}
_META = re.compile(rb"<meta[^>]*\bcharset\s*=\s*[\"']?([\w-]+)", re.IGNORECASE)
_PAIR_OR_ALONE = re.compile(rb"[\x80-\xff]{1,2}")


def _guess_old_charset(content: bytes) -> str:
    """Chinese characters are pairs of high bytes there; Western letters mostly stand alone between plain ones."""
    found = _PAIR_OR_ALONE.findall(content)
    return "cp1252" if sum(len(each) == 1 for each in found) * 2 > len(found) else "gb18030"


def decode(content: bytes, charset: str | None = None) -> str | None:
    """Nothing for what is no text."""
    meta = _META.search(content[:2048])
    names = [_MARKS.get(content[:2]), charset, "utf-8-sig", meta and meta[1].decode("ascii", "replace")]
    for name in [*filter(None, names), _guess_old_charset(content)]:
        try:
            text = content.decode("utf-8-sig" if name.lower() in ("utf-8", "utf8") else name)
        except (LookupError, UnicodeDecodeError):
            continue
        return None if "\0" in text else text
    return None
