"""How much weight each node of the ontology has: what many others point to ranks high."""

DAMPING = 0.85
ROUNDS = 40


def rank(nodes: list[int], edges: list[tuple[int, int]]) -> dict[int, float]:
    """Scores from 0 to 1, the highest node being 1; links count in both directions, backwards by half."""
    if not nodes:
        return {}
    links: dict[int, list[tuple[int, float]]] = {node: [] for node in nodes}
    for source, target in edges:
        if source in links and target in links and source != target:
            links[source].append((target, 1.0))
            links[target].append((source, 0.5))
    count = len(nodes)
    scores = dict.fromkeys(nodes, 1 / count)
    for _ in range(ROUNDS):
        stray = sum(scores[node] for node in nodes if not links[node])
        following = dict.fromkeys(nodes, (1 - DAMPING + DAMPING * stray) / count)
        for node, targets in links.items():
            total = sum(weight for _, weight in targets)
            for target, weight in targets:
                following[target] += DAMPING * scores[node] * weight / total
        scores = following
    highest = max(scores.values())
    return {node: round(score / highest, 6) for node, score in scores.items()}
