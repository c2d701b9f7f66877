"""Cuts text into the terms that a search compares: words, and two-character terms where no blanks part them."""

import re
import unicodedata
from functools import lru_cache

# Chinese, Japanese and Korean; Korean has blanks, but its words change their endings.
_UNPARTED = "\u3041-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uac00-\ud7a3\uf900-\ufaff"
_WORD = rf"[^\W_{_UNPARTED}]+"
_RUNS = re.compile(rf"[{_UNPARTED}]+|{_WORD}")
_JOINED = re.compile(rf"{_WORD}(?:(?:_|[^\w\s])+{_WORD})+")
# The index minds none either. Those of Japanese make other letters.
_ACCENTS = re.compile("[\u0300-\u036f]")
# What Unicode takes for no letter and accent. Of ISITICI, small letters make both isitici and ısıtıcı.
_PLAIN = str.maketrans({"ı": "i", "ł": "l", "ø": "o", "đ": "d", "œ": "oe", "æ": "ae"})
# Where a word may be parted at the end of a line, in books and web pages.
_SOFT_HYPHEN = "\u00ad"
_IS_UNPARTED = re.compile(f"[{_UNPARTED}]")


def fold(text: str) -> str:
    """One form for all ways to write the same letters: as Chinese input methods do, older Japanese programs, or PDFs."""
    letters = unicodedata.normalize("NFKD", text.replace(_SOFT_HYPHEN, "")).casefold()
    return unicodedata.normalize("NFKC", _ACCENTS.sub("", letters).translate(_PLAIN))


def is_single_sign(term: str) -> bool:
    return len(term) == 1 and bool(_IS_UNPARTED.match(term))


@lru_cache(100_000)
def _singular(word: str) -> str:
    """One form for an English word and its plural, which is no word itself: "categori" for category and categories."""
    # "Status" and "analysis" are no plurals, "KPIs" and "SKUs" are.
    word = re.sub(r"(?<=[a-z]{2})(?<![siu])s$|(?<=^[^aeiou]{2}[iu])s$", "", word)
    return re.sub(r"(?<=[a-z]{2})e$", "", re.sub(r"(?<=[a-z]{2})y$", "i", word))


def terms(text: str) -> list[str]:
    found: list[str] = []
    for run in _RUNS.findall(fold(text)):
        if _IS_UNPARTED.match(run) and len(run) > 1:
            found.extend(run[start : start + 2] for start in range(len(run) - 1))
        else:
            found.append(_singular(run))
    return found


def joined_terms(text: str) -> list[str]:
    """Words with signs between them, such as AB-12/3: elsewhere, the same ones say something else."""
    return [" ".join(terms(joined)) for joined in _JOINED.findall(fold(text))]


def terms_to_find(text: str) -> list[str]:
    """Each sign of a run also begins a term, so that one sign alone finds it."""
    lasts = [run[-1] for run in _RUNS.findall(fold(text)) if _IS_UNPARTED.match(run) and len(run) > 1]
    return terms(text) + lasts
