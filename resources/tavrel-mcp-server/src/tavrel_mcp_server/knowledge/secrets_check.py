"""Finds credentials in texts that are about to be kept and searched."""

import re

# A type or a call, such as varchar(64), is no value either.
_PLACEHOLDER = (
    r"(?![<\[{$*]|your|example|xxx|\.\.\.|changeme|password\b|null\b|none\b"
    r"|[a-z_][\w.]*\([^()]*\)(?:[\s\"',;，。；]|$))"
)
# As addresses are explained.
_EXAMPLE = r"(?!(?:my)?(?:pass(?:word|wd)?|pwd|pw|secret|密码|口令)@)"
PATTERNS = {
    "a private key": re.compile(r"-----BEGIN [A-Z ]*PRIVATE KEY-----"),
    "a password in an address": re.compile(rf"\b[a-z][a-z0-9+]*://[^\s:/@]+:{_EXAMPLE}{_PLACEHOLDER}[^\s:/@]+@", re.IGNORECASE),
    "a password": re.compile(
        rf"(?:password|passwd|pwd|密码|口令)[\"']?\s*[:=：]\s*[\"']?{_PLACEHOLDER}(?=[^\s\"']*\d)[^\s\"',;，。；\u4e00-\u9fff]{{6,}}", re.IGNORECASE
    ),
    "a secret key": re.compile(
        r"(?:secret|access[_-]?key(?:[_-]?secret)?|api[_-]?key|token|密钥)[\"']?\s*[:=：]\s*[\"']?"
        rf"{_PLACEHOLDER}(?=[^\s\"']*\d)(?=[^\s\"']*[a-z])[^\s\"',;，。；\u4e00-\u9fff]{{12,}}",
        re.IGNORECASE,
    ),
    "an access token": re.compile(r"\b(?:sk-[A-Za-z0-9_-]{20,}|gh[pousr]_[A-Za-z0-9]{30,}|AKIA[0-9A-Z]{16}|eyJ[\w-]{10,}\.[\w-]{10,}\.[\w-]{10,})"),
}


def find_secret(text: str) -> tuple[str, int] | None:
    """The kind of credential that the text holds, never the credential itself, and its line."""
    for kind, pattern in PATTERNS.items():
        if found := pattern.search(text):
            return kind, text.count("\n", 0, found.start()) + 1
    return None
