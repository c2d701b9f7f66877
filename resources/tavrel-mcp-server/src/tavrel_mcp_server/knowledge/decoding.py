"""Reads texts in whatever encoding they have: as declared, else in UTF-8, else as older programs write."""

import codecs
import re

_MARKS = {codecs.BOM_UTF16_LE: "utf-16", codecs.BOM_UTF16_BE: "utf-16"}
_META = re.compile(rb"<meta[^>]*\bcharset\s*=\s*[\"']?([\w-]+)", re.IGNORECASE)
# Two within a word, as in "Größe" and "ações", are no Chinese character: only others stand in the group.
_PAIR_OR_ALONE = re.compile(rb"(?<=[A-Za-z])[\x80-\xff]{2}(?=[A-Za-z])|([\x80-\xff]{2})|[\x80-\xff]")


# Other encodings whose texts can be read as Chinese, with what these hold much of, and its least share.
_CYRILLIC = "[А-ЯЁІЇЄ]?[а-яёіїє]{2,}"
_OTHERS = [
    ("euc_jp", "[\u3041-\u30fe]", 0.3),
    ("euc_kr", "[\uac00-\ud7a3]", 0.9),
    ("cp1251", _CYRILLIC, 0.8),
    ("koi8_r", _CYRILLIC, 0.8),
]
# Of fewer different letters, chance says as much as the language.
_LEAST_LETTERS = 16
_SAMPLE_BYTES = 64 * 1024


def _holds(content: bytes, name: str, letters: str, share: float) -> bool:
    try:
        # The sample may end within a letter.
        text = codecs.getincrementaldecoder(name)().decode(content[:_SAMPLE_BYTES])
    except UnicodeDecodeError:
        return False
    found = "".join(re.findall(letters, text))
    return len(set(found)) >= _LEAST_LETTERS and len(found) >= share * sum(sign > "\x7f" for sign in text)


def _is_shift_jis(content: bytes) -> bool:
    """Most of its characters begin with bytes that other far ones hardly use. In Western texts these are signs such as
    that of "it’s", which stand alone."""
    groups = re.findall(rb"(?:[\x81-\x9f\xe0-\xfc][\x40-\x7e\x80-\xfc])+", content[:_SAMPLE_BYTES])
    firsts = b"".join(groups)[::2]
    early = sum(byte < 0xA0 for byte in firsts)
    return len(firsts) > 2 and len(firsts) >= len(groups) * 2 and early * 2 > len(firsts)


def _is_traditional_chinese(content: bytes) -> bool:
    """As simplified Chinese it would hold signs that no font knows."""
    try:
        codecs.getincrementaldecoder("cp950")().decode(content[:_SAMPLE_BYTES])
        text = codecs.getincrementaldecoder("gb18030")().decode(content[:_SAMPLE_BYTES])
    except UnicodeDecodeError:
        return False
    return len(set(re.findall("[\ue000-\uf8ff]", text))) >= 4


def _guess_western_charset(content: bytes) -> str:
    """Of Polish it would make signs in words and prices, of others letters that no Western language has together."""
    text = content.decode("cp1252", "replace")
    is_polish = re.search(r"\d\sz³", text) or len(re.findall("[a-zó][³¿][a-zó]", text)) > 1
    is_hungarian = "õ" in text and re.search("[öü]", text) and not re.search("[äãç]", text)
    is_czech = "ø" in text and re.search("[ìèù]", text) and not re.search("[æå]", text)
    is_croatian = re.search("[ŠŽšž]", text) and re.search("[ÈÆÐèæð]", text) and not re.search("[àâêëçäåø]", text)
    if is_polish or is_hungarian or is_czech or is_croatian:
        return "cp1250"
    # Icelandic has more of the others, Turkish only in names such as "Café".
    has_turkish_letters = re.search("[þð]", text) and re.search("[çöü]", text)
    is_turkish = has_turkish_letters and text.count("ý") > len(re.findall("[áéíóúæ]", text))
    return "cp1254" if is_turkish else "cp1252"


def _is_greek(content: bytes) -> bool:
    """In Cyrillic letters, those with accents would be large ones within words."""
    return len(re.findall("[а-я][ЬЭЮЯ](?![А-Я])", content.decode("cp1251", "replace"))) > 2


def _guess_old_charset(content: bytes) -> str:
    """Chinese characters are pairs of high bytes there; Western letters mostly stand alone between plain ones."""
    if _is_shift_jis(content):
        return "cp932"
    if other := next((name for name, *about in _OTHERS if _holds(content, name, *about)), None):
        return "cp1253" if other == "cp1251" and _is_greek(content) else other
    if _is_traditional_chinese(content):
        return "cp950"
    found = _PAIR_OR_ALONE.findall(content)
    return _guess_western_charset(content) if found.count(b"") * 2 > len(found) else "gb18030"


_SURE = re.compile("[\u0800-\ufffc]|(?<=[A-Za-z])[À-ſ]|[À-ſ](?=[A-Za-z])")


def _has_few_gaps(text: str) -> bool:
    """Its file was cut off, or holds a line of another encoding. Of others only single signs can be read, by chance."""
    signs = re.sub("[\x00-\x7f\ufffd]+", "", text)
    gaps = text.count("\ufffd")
    # A column may hold such a sign a thousand times, as 台 is one. It makes none of far writings, and no letter within a word.
    return len(signs) > 4 * gaps and len(set(signs)) > gaps or len(_SURE.findall(text)) >= gaps


def decode(content: bytes, charset: str | None = None) -> str | None:
    """Nothing for what is no text."""
    meta = _META.search(content[:2048])
    # Japanese mails are written in plain bytes, which UTF-8 would take for letters.
    mail = "iso2022_jp" if b"\x1b$" in content else None
    names = [_MARKS.get(content[:2]), charset, mail, "utf-8-sig", meta and meta[1].decode("ascii", "replace")]
    # A guess would read nearly anything, be it as gibberish.
    guess = None if _has_few_gaps(content.decode("utf-8", "replace")) else _guess_old_charset(content)
    tries = [(name, "strict") for name in [*names, guess] if name] + [(name, "replace") for name in names if name]
    for name, errors in tries:
        try:
            text = content.decode("utf-8-sig" if name.lower() in ("utf-8", "utf8") else name, errors)
        except (LookupError, UnicodeDecodeError):
            continue
        if errors == "strict" or _has_few_gaps(text) or text.count("\ufffd") * 100 < len(text):
            return None if "\0" in text else text
    return None
