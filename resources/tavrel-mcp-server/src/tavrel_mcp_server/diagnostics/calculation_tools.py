"""Calculations that need no database."""

import math

from ..call_context import CallContext
from ..tool_registry import ToolError, tool

NUMBERS = {"type": "array", "items": {"type": "number"}}


@tool("计算两组数值的皮尔逊相关系数（无需数据库）", x=NUMBERS, y=NUMBERS)
def compute_correlation(context: CallContext, x: list[float], y: list[float]) -> dict:
    if len(x) != len(y) or len(x) < 2:
        raise ToolError("x and y need the same number of values, at least two.")
    try:
        # Exact sums: two series far from zero would cancel out otherwise.
        mean_x, mean_y = math.fsum(x) / len(x), math.fsum(y) / len(y)
        spread_x = math.fsum((value - mean_x) ** 2 for value in x)
        spread_y = math.fsum((value - mean_y) ** 2 for value in y)
        common = math.fsum((a - mean_x) * (b - mean_y) for a, b in zip(x, y))
    except (TypeError, OverflowError, ValueError):
        raise ToolError("x and y must hold numbers.") from None
    if spread_x == 0 or spread_y == 0:
        return {"correlation": None, "count": len(x), "note": "One of the series never changes."}
    return {"correlation": max(-1.0, min(1.0, common / math.sqrt(spread_x) / math.sqrt(spread_y))), "count": len(x)}
