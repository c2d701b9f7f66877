"""Cuts text into the terms that a search compares: words, and two-character terms of Chinese text."""

import re

_RUNS = re.compile(r"[\u3400-\u9fff\uf900-\ufaff]+|[a-z0-9]+")
_CHINESE = re.compile(r"[\u3400-\u9fff\uf900-\ufaff]")


def terms(text: str) -> list[str]:
    found: list[str] = []
    for run in _RUNS.findall(text.lower()):
        if _CHINESE.match(run) and len(run) > 1:
            found.extend(run[start : start + 2] for start in range(len(run) - 1))
        else:
            found.append(run)
    return found
